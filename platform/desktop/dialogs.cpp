#include "platform/desktop/dialogs.h"

#include <utility>

namespace lark {
namespace {

DialogHandler& Handler() {
  static DialogHandler handler;
  return handler;
}

}  // namespace

int RunDialog(QDialog& dialog) {
  const DialogHandler handler = Handler();
  return handler ? handler(dialog) : dialog.exec();
}

DialogHandler SetDialogHandler(DialogHandler handler) { return std::exchange(Handler(), std::move(handler)); }

}  // namespace lark
