#pragma once

#include <QApplication>
#include <memory>

namespace lark {

enum class Screen { kWayland, kX };

// Joins a program with its screen; where both kinds are there, with the preferred one. QT_QPA_PLATFORM comes
// before either. Null when there is no screen, or it can't be reached.
std::unique_ptr<QApplication> OpenScreen(char* program, Screen preferred);

}  // namespace lark
