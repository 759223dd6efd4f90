/*
 * Keeps what the user sees of the editor's commands, and their keys, in one table. GetCommandInfo
 * finds the row of a command, and MakeAction turns it into a QAction with icon, texts and
 * shortcuts. What a command does isn't settled here: the actions are returned without being
 * connected to anything, so that is left to the caller. A new command needs a row in the table and
 * is then part of AllCommands too.
 */
#include "formeditor/editor_commands.h"

#include <algorithm>

namespace lark {
namespace {

using enum Command;

// Goes into the last field but one of a row. A checkable command that isn't for the page has to
// write false there, because the flags are told apart by position alone.
constexpr bool kForPage = true;
// The action then keeps an on or off state. MakeAction puts it into no QActionGroup, so a choice
// of one among several, as with the tools, has to be kept up elsewhere.
constexpr bool kCheckable = true;

// A row holds command, icon, menu text, tip, prompt, keys and the two flags, which may be left
// out. A null tip means that the menu text serves as the tip too. In the menu text, & stands
// before the letter that picks the entry. Several shortcuts are parted by semicolons, and the
// first of them is the one that the tip names.
const CommandInfo kCommands[] = {
    {kFileNew, EditorIcon::kNew, "&New", nullptr, "Create a new form", "Ctrl+N"},
    {kFileOpen, EditorIcon::kOpen, "&Open...", "Open", "Open an existing form", "Ctrl+O"},
    {kFileClose, EditorIcon::kNone, "&Close", nullptr, "Close the active form", "Ctrl+W; Ctrl+F4"},
    {kFileSave, EditorIcon::kSave, "&Save", nullptr, "Save the active form", "Ctrl+S"},
    {kFileSaveAs, EditorIcon::kNone, "Save &As...", nullptr, "Save the active form with a new name",
     "Ctrl+Shift+S"},
    {kPrint, EditorIcon::kPrint, "&Print...", "Print", "Print the active form", "Ctrl+P"},
    {kPrintPreview, EditorIcon::kNone, "Print Pre&view", nullptr, "Show how the form will look on paper", ""},
    {kPrintSetup, EditorIcon::kNone, "P&rint Setup...", nullptr, "Change the paper and its orientation", ""},
    {kExit, EditorIcon::kNone, "E&xit", nullptr, "Quit the program; asks to save changed forms", "Ctrl+Q"},

    {kUndo, EditorIcon::kNone, "&Undo", nullptr, "Undo the last action", "Ctrl+Z; Alt+Backspace", kForPage},
    {kCut, EditorIcon::kCut, "Cu&t", nullptr, "Cut the selection and put it on the Clipboard",
     "Ctrl+X; Ctrl+Shift+Del", kForPage},
    {kCopy, EditorIcon::kCopy, "&Copy", nullptr, "Copy the selection and put it on the Clipboard",
     "Ctrl+C; Ctrl+Ins", kForPage},
    {kPaste, EditorIcon::kPaste, "&Paste", nullptr, "Insert what is on the Clipboard", "Ctrl+V; Shift+Ins",
     kForPage},
    {kDelete, EditorIcon::kDelete, "&Delete", nullptr, "Erase the selection", "Ctrl+Del", kForPage},
    {kSelectAll, EditorIcon::kNone, "Select &All", nullptr, "Select all items of the form", "Ctrl+A",
     kForPage},
    {kProperties, EditorIcon::kProperties, "P&roperties", nullptr,
     "Display the properties for the selected item", "Alt+Return"},

    {kSelectionTool, EditorIcon::kSelect, "&Selection Tool", nullptr, "Use to select item(s) within the form",
     "", false, kCheckable},
    {kStaticTextTool, EditorIcon::kStaticText, "Static &Text Field", nullptr,
     "Use to add a static text field to the form", "", false, kCheckable},
    {kEditTextTool, EditorIcon::kEditText, "&Edit Text Field", nullptr,
     "Use to add an edit text field to the form", "", false, kCheckable},
    {kCheckboxTool, EditorIcon::kCheckbox, "&Checkbox", nullptr, "Use to add a checkbox to the form", "",
     false, kCheckable},
    {kPictureTool, EditorIcon::kPicture, "&Picture", nullptr, "Use to add a picture to the form", "", false,
     kCheckable},
    {kLineTool, EditorIcon::kLine, "&Line", nullptr, "Use to add lines to the form", "", false, kCheckable},
    {kRectangleTool, EditorIcon::kRectangle, "&Rectangle", nullptr,
     "Use to add squares or rectangles to the form", "", false, kCheckable},
    {kRoundRectangleTool, EditorIcon::kRoundRectangle, "R&ounded Rectangle", nullptr,
     "Use to add rounded rectangles to the form", "", false, kCheckable},
    {kEllipseTool, EditorIcon::kEllipse, "Ell&ipse", nullptr, "Use to add circles or ellipses to the form",
     "", false, kCheckable},

    {kGridSettings, EditorIcon::kGrid, "&Grid Settings...", "Grid Settings", "Change the dots on the page",
     "Ctrl+Shift+G"},
    {kSnapToGrid, EditorIcon::kSnap, "S&nap To Grid", nullptr,
     "Align items with the dots as they are moved or sized", "Ctrl+G", false, kCheckable},

    {kMoveForward, EditorIcon::kForward, "Move &Forward", nullptr, "Move the selection one step forward",
     "Ctrl+F", kForPage},
    {kMoveBackward, EditorIcon::kBackward, "Move &Backward", nullptr, "Move the selection one step backward",
     "Ctrl+B", kForPage},
    {kMoveToFront, EditorIcon::kToFront, "Move to Fro&nt", nullptr,
     "Move the selection in front of all other items", "Ctrl+Shift+F", kForPage},
    {kMoveToBack, EditorIcon::kToBack, "Move to Bac&k", nullptr, "Move the selection behind all other items",
     "Ctrl+Shift+B", kForPage},
    {kMoveUp, EditorIcon::kNone, "Move &Up", nullptr, "Move the selection up by one pixel", "Up", kForPage},
    {kMoveDown, EditorIcon::kNone, "Move Do&wn", nullptr, "Move the selection down by one pixel", "Down",
     kForPage},
    {kMoveLeft, EditorIcon::kNone, "Move &Left", nullptr, "Move the selection left by one pixel", "Left",
     kForPage},
    {kMoveRight, EditorIcon::kNone, "Move Ri&ght", nullptr, "Move the selection right by one pixel", "Right",
     kForPage},

    {kBold, EditorIcon::kBold, "Bol&d", nullptr, "Make the selection bold (toggle)", "", false, kCheckable},
    {kItalic, EditorIcon::kItalic, "&Italic", nullptr, "Make the selection italic (toggle)", "", false,
     kCheckable},
    {kUnderline, EditorIcon::kUnderline, "Und&erline", nullptr,
     "Formats the selection with a continuous underline (toggle)", "", false, kCheckable},
    {kAlignLeft, EditorIcon::kAlignLeft, "&Align Left", nullptr,
     "Align the text along the left side of the box", "", false, kCheckable},
    {kAlignCenter, EditorIcon::kAlignCenter, "Align &Center", nullptr, "Centers the text within the box", "",
     false, kCheckable},
    {kAlignRight, EditorIcon::kAlignRight, "Align &Right", nullptr,
     "Align the text along the right side of the box", "", false, kCheckable},

    {kAbout, EditorIcon::kAbout, "&About Larkspire Form Editor...", "About",
     "Display program information and version", ""},
};

}  // namespace

std::vector<Command> AllCommands() {
  std::vector<Command> commands;
  // The list follows the order of the rows, so moving a row changes what callers get.
  for (const CommandInfo& info : kCommands) commands.push_back(info.command);
  return commands;
}

const CommandInfo& GetCommandInfo(Command command) {
  // The command must have a row, since the result is dereferenced without a test for the end. Of
  // two rows for one command only the first would be found. The reference points into the table
  // and stays valid while the program runs.
  return *std::ranges::find(kCommands, command, &CommandInfo::command);
}

QAction* MakeAction(Command command, QObject* parent) {
  const CommandInfo& info = GetCommandInfo(command);
  // A parent deletes the action along with itself; without one, the caller has to do so.
  QAction* action = new QAction(MakeIcon(info.icon), info.text, parent);
  action->setStatusTip(info.prompt);
  // "Ctrl+Z; Alt+Backspace" becomes two shortcuts that both work, and an empty string gives none.
  action->setShortcuts(QKeySequence::listFromString(info.keys));
  action->setCheckable(info.isCheckable);
  // Qt then heeds the keys only while a widget that the action was added to has the focus. So Up
  // or Ctrl+Z still work as usual in a text box elsewhere, but the action must be added to the
  // page's own widget.
  if (info.isForPage) action->setShortcutContext(Qt::WidgetShortcut);
  // The & marks would be visible in a tip. kFileNew gives "New" from its menu text, while
  // kFileOpen has a tip of its own and so loses the dots of "&Open...".
  QString tip = QString(info.tip ? info.tip : info.text).remove('&');
  // This is the first shortcut only: kCopy shows Ctrl+C and not Ctrl+Ins, spelled the way the
  // platform does it.
  const QString key = action->shortcut().toString(QKeySequence::NativeText);
  // Commands without keys, such as kPrintPreview, would otherwise end in empty brackets.
  if (!key.isEmpty()) tip += " (" + key + ")";
  action->setToolTip(tip);
  return action;
}

}  // namespace lark
