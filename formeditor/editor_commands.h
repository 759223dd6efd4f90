/*
 * Defines the form editor's commands as data: a number for each, a record of how it is shown, and
 * lists that group commands in a fixed order. A Command is the key throughout: GetCommandInfo
 * leads from it to picture, texts and keys, and MakeAction to a QAction. Whether a command can be
 * used at the moment is kept apart, in CommandState.
 */
#pragma once

#include <QAction>
#include <initializer_list>
#include <vector>

#include "formeditor/editor_icons.h"

namespace lark {

// What the user can ask for. One QAction for each serves menu, tool bar and key.
enum class Command {
  // Stands between commands in the lists below and is nothing a user can ask for, so code that
  // walks a list has to tell it from the others.
  kSeparator = 0,

  kBold = 400,
  kItalic = 401,
  kUnderline = 402,
  kAlignLeft = 403,
  kAlignCenter = 404,
  kAlignRight = 405,

  // The numbers are written out, gaps included, so a new entry doesn't shift the ones after it.
  kRectangleTool = 32777,
  kEllipseTool = 32778,
  kSelectionTool = 32779,
  kRoundRectangleTool = 32780,
  kLineTool = 32781,
  kEditTextTool = 32782,
  kStaticTextTool = 32783,
  kCheckboxTool = 32784,
  kPictureTool = 32786,

  kGridSettings = 32790,
  kProperties = 32791,
  kSnapToGrid = 32792,
  kMoveToFront = 32793,
  kMoveToBack = 32794,
  kMoveForward = 32795,
  kMoveBackward = 32796,
  kMoveDown = 32798,
  kMoveLeft = 32799,
  kMoveRight = 32800,
  kMoveUp = 32803,
  kDelete = 32814,

  kFileNew = 57600,
  kFileOpen = 57601,
  kFileClose = 57602,
  kFileSave = 57603,
  kFileSaveAs = 57604,
  kPrintSetup = 57606,
  kPrint = 57607,
  kPrintPreview = 57609,
  kCopy = 57634,
  kCut = 57635,
  kPaste = 57637,
  kSelectAll = 57642,
  kUndo = 57643,
  kAbout = 57664,
  kExit = 57665,
};

// A state that nobody fills in means disabled and unchecked.
struct CommandState {
  bool isEnabled = false;
  bool isChecked = false;
};

// The texts are bare pointers which the struct doesn't own, so they must outlive it, as string
// literals do.
struct CommandInfo {
  Command command;
  EditorIcon icon;
  const char* text;    // in menus
  const char* tip;     // on tool bars; null: the text
  const char* prompt;  // in the status bar
  const char* keys;    // parted by "; "
  // Keys that mean something else in texts and lists count only while the page has the focus.
  bool isForPage = false;
  bool isCheckable = false;
};

std::vector<Command> AllCommands();
const CommandInfo& GetCommandInfo(Command command);

// The action that shows a command and its keys; it does nothing yet.
QAction* MakeAction(Command command, QObject* parent);

using CommandList = std::initializer_list<Command>;

// At namespace scope the array behind an initializer_list lives as long as the list itself. The
// list ends with a separator, so whatever a menu appends starts a new group; kExit isn't in it and
// has to be added separately.
inline constexpr CommandList kFileCommands = {
    Command::kFileNew,    Command::kFileOpen,  Command::kFileClose, Command::kFileSave,
    Command::kFileSaveAs, Command::kSeparator, Command::kPrint,     Command::kPrintPreview,
    Command::kPrintSetup, Command::kSeparator};
inline constexpr CommandList kEditCommands = {
    Command::kUndo,   Command::kSeparator, Command::kCut,       Command::kCopy,      Command::kPaste,
    Command::kDelete, Command::kSeparator, Command::kSelectAll, Command::kSeparator, Command::kProperties};
inline constexpr CommandList kToolCommands = {
    Command::kSelectionTool, Command::kStaticTextTool,     Command::kEditTextTool,
    Command::kCheckboxTool,  Command::kPictureTool,        Command::kLineTool,
    Command::kRectangleTool, Command::kRoundRectangleTool, Command::kEllipseTool};
inline constexpr CommandList kGridCommands = {Command::kGridSettings, Command::kSnapToGrid};
inline constexpr CommandList kOrderCommands = {Command::kMoveForward, Command::kMoveBackward,
                                               Command::kMoveToFront, Command::kMoveToBack};
inline constexpr CommandList kMoveCommands = {Command::kMoveUp, Command::kMoveDown, Command::kMoveLeft,
                                              Command::kMoveRight};
inline constexpr CommandList kStyleCommands = {Command::kBold, Command::kItalic, Command::kUnderline};
inline constexpr CommandList kAlignCommands = {Command::kAlignLeft, Command::kAlignCenter,
                                               Command::kAlignRight};
// Repeats commands of the file and edit lists; kAbout is in none of the lists above.
inline constexpr CommandList kStandardBarCommands = {
    Command::kFileNew, Command::kFileOpen, Command::kFileSave,  Command::kSeparator, Command::kCut,
    Command::kCopy,    Command::kPaste,    Command::kSeparator, Command::kPrint,     Command::kAbout};

}  // namespace lark
