#include "platform/desktop/dialogs.h"

#include <QApplication>
#include <QGridLayout>
#include <QMainWindow>
#include <QMessageBox>
#include <utility>

#include "platform/desktop/display_text.h"

namespace lark {
namespace {

DialogHandler& Handler() {
  static DialogHandler handler;
  return handler;
}

QMessageBox::StandardButtons Buttons(uint32_t type) {
  switch (type & kBoxButtons) {
    case kBoxOkCancel:
      return QMessageBox::Ok | QMessageBox::Cancel;
    case kBoxYesNoCancel:
      return QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    case kBoxYesNo:
      return QMessageBox::Yes | QMessageBox::No;
    default:
      return QMessageBox::Ok;
  }
}

QMessageBox::Icon Picture(uint32_t type) {
  switch (type & kBoxPicture) {
    case kBoxIconError:
      return QMessageBox::Critical;
    case kBoxIconQuestion:
      return QMessageBox::Question;
    case kBoxIconExclamation:
      return QMessageBox::Warning;
    case kBoxIconInformation:
      return QMessageBox::Information;
    default:
      return QMessageBox::NoIcon;
  }
}

// The window that waits for the answer. Between two boxes, and while another program is in front, none is
// active: then it is the program's main window, if there is one.
QWidget* OwnerOfDialog() {
  if (QWidget* active = QApplication::activeWindow()) return active;
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (qobject_cast<QMainWindow*>(window) && window->isVisible()) return window;
  }
  return nullptr;
}

// A short text alone would cut the caption off: title bars have larger letters, and buttons beside them. A
// caption in the middle needs the same room on its other side.
void MakeRoomForCaption(QMessageBox& box) {
  constexpr int kTitleButtons = 8;
  const QFontMetrics letters(box.font());
  const int width = letters.horizontalAdvance(box.windowTitle()) * 3 / 2 + kTitleButtons * letters.height();
  auto* layout = static_cast<QGridLayout*>(box.layout());
  layout->addItem(new QSpacerItem(width, 0), layout->rowCount(), 0, 1, layout->columnCount());
}

}  // namespace

int RunDialog(QDialog& dialog) {
  // Without an owner, a click on the program's window would cover the dialog.
  if (!dialog.parentWidget()) dialog.setParent(OwnerOfDialog(), dialog.windowFlags());
  const DialogHandler handler = Handler();
  return handler ? handler(dialog) : dialog.exec();
}

DialogHandler SetDialogHandler(DialogHandler handler) { return std::exchange(Handler(), std::move(handler)); }

int ShowMessageBox(MessageBoxRequest& request) {
  QMessageBox box(Picture(request.type), DisplayText(request.caption), DisplayText(request.text),
                  Buttons(request.type), OwnerOfDialog());
  // The text may quote a server or a mail: it is never markup.
  box.setTextFormat(Qt::PlainText);
  // Left alone, Qt takes the button that stands first, and that is Cancel on some desktops.
  const auto first = box.button(QMessageBox::Yes) ? QMessageBox::Yes : QMessageBox::Ok;
  box.setDefaultButton(request.type & kBoxSecondIsDefault ? QMessageBox::No : first);
  // Other windows and the menu of the notification area stay within reach. QMessageBox has a function of its
  // own for this, which takes the title bar away.
  box.QWidget::setWindowModality(Qt::WindowModal);
  MakeRoomForCaption(box);
  request.whenClosed = [&box] { box.done(QDialog::Rejected); };
  const int button = box.exec();
  request.whenClosed = {};
  switch (button) {
    case QMessageBox::Ok:
      return kAnswerOk;
    case QMessageBox::Cancel:
      return kAnswerCancel;
    case QMessageBox::Yes:
      return kAnswerYes;
    case QMessageBox::No:
      return kAnswerNo;
    default:
      return AnswerOfClosedBox(request.type);
  }
}

}  // namespace lark
