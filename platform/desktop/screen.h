#pragma once

#include <QApplication>
#include <memory>
#include <vector>

namespace lark {

enum class Screen { kWayland, kX };

// Joins a program with its screen; where both kinds are there, with the preferred one. QT_QPA_PLATFORM comes
// before either. Null when there is no screen, or it can't be reached. Qt takes its own options out of the
// arguments, the first of which is the program's name; QApplication::arguments() has the rest.
std::unique_ptr<QApplication> OpenScreen(const std::vector<char*>& arguments, Screen preferred);

}  // namespace lark
