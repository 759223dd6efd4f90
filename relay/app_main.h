#pragma once

namespace lark {

// Runs the relay, once for each user at a time. Answers the exit code.
int AppMain();

}  // namespace lark
