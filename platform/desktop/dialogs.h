#pragma once

#include <QDialog>
#include <functional>

#include "platform/message_box.h"

namespace lark {

// Runs a modal dialog and answers its result. All modal dialogs of the programs run here, so that a test can
// stand in for the user.
int RunDialog(QDialog& dialog);

using DialogHandler = std::function<int(QDialog&)>;

// Returns the handler that was there. Empty: the user answers.
DialogHandler SetDialogHandler(DialogHandler handler);

// Shows the box and serves messages until it is answered or closed.
int ShowMessageBox(MessageBoxRequest& request);

}  // namespace lark
