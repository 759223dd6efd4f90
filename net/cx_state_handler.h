#pragma once

#include "foundation/zn_string.h"
#include "net/stream_state.h"

namespace lark {

// A session: it hears every state of its link twice, first from the link's client without a text, then from
// the link itself with one.
class CxStateHandler {
 public:
  virtual ~CxStateHandler() = default;

  // May open, connect, disconnect and close the link, but not delete it. `text` is the last error text of the
  // stream (empty when there was none); null tells the first of the two calls, which most sessions ignore.
  virtual void OnLinkState(StreamState state, const ZNString* text) = 0;
};

}  // namespace lark
