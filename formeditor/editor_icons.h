#pragma once

#include <QIcon>

namespace lark {

// The editor's pictures. They are drawn when they are shown, in the colours of the desktop and as finely as
// the screen allows.
enum class EditorIcon {
  kNone,
  kNew,
  kOpen,
  kSave,
  kPrint,
  kAbout,
  kCut,
  kCopy,
  kPaste,
  kDelete,
  kProperties,
  kGrid,
  kSnap,
  kToFront,
  kToBack,
  kForward,
  kBackward,
  kSelect,
  kStaticText,
  kEditText,
  kCheckbox,
  kPicture,
  kLine,
  kRectangle,
  kRoundRectangle,
  kEllipse,
  kBold,
  kItalic,
  kUnderline,
  kAlignLeft,
  kAlignCenter,
  kAlignRight,
  kProgram,
};

QIcon MakeIcon(EditorIcon icon);

}  // namespace lark
