/*
 * Maps commands from menus and keys to what the view does, and tells which of them are enabled or
 * ticked. Commands that differ only in a value or a member function stand in tables;
 * GetCommandState and DoCommand look them up with Find and treat others in a switch. No command
 * stands in more than one table, so DoCommand can try the tables one after another. It ends with
 * StateChanged, whatever the command was.
 */
#include <algorithm>

#include "formeditor/form_tool.h"
#include "formeditor/lk_forms_view.h"
#include "platform/desktop/dialogs.h"

namespace lark {
namespace {

struct ToolCommand {
  Command command;
  ToolId tool;
};
constexpr ToolCommand kTools[] = {
    {Command::kSelectionTool, ToolId::kSelect},    {Command::kStaticTextTool, ToolId::kStaticText},
    {Command::kEditTextTool, ToolId::kEditText},   {Command::kCheckboxTool, ToolId::kCheckbox},
    {Command::kPictureTool, ToolId::kPicture},     {Command::kLineTool, ToolId::kLine},
    {Command::kRectangleTool, ToolId::kRectangle}, {Command::kRoundRectangleTool, ToolId::kRoundRectangle},
    {Command::kEllipseTool, ToolId::kEllipse},
};

struct AlignCommand {
  Command command;
  TextAlignment alignment;
};
constexpr AlignCommand kAlignments[] = {{Command::kAlignLeft, TextAlignment::kLeft},
                                        {Command::kAlignCenter, TextAlignment::kCenter},
                                        {Command::kAlignRight, TextAlignment::kRight}};

// Pointers to members let the same code read and set bold, italic and underline.
struct StyleCommand {
  Command command;
  bool (CTextStyleManager::*isSet)() const;
  void (CTextStyleManager::*set)(bool);
};
constexpr StyleCommand kStyles[] = {
    {Command::kBold, &CTextStyleManager::IsBold, &CTextStyleManager::SetBold},
    {Command::kItalic, &CTextStyleManager::IsItalic, &CTextStyleManager::SetItalic},
    {Command::kUnderline, &CTextStyleManager::IsUnderline, &CTextStyleManager::SetUnderline}};

struct MoveCommand {
  Command command;
  QPoint delta;
};
// y grows downwards, so up is -1.
constexpr MoveCommand kMoves[] = {{Command::kMoveUp, {0, -1}},
                                  {Command::kMoveDown, {0, 1}},
                                  {Command::kMoveLeft, {-1, 0}},
                                  {Command::kMoveRight, {1, 0}}};

struct OrderCommand {
  Command command;
  void (CLKFormsDoc::*move)(CBaseObject*);
};
constexpr OrderCommand kOrders[] = {{Command::kMoveForward, &CLKFormsDoc::MoveForward},
                                    {Command::kMoveBackward, &CLKFormsDoc::MoveBackward},
                                    {Command::kMoveToFront, &CLKFormsDoc::MoveToFront},
                                    {Command::kMoveToBack, &CLKFormsDoc::MoveToBack}};

// Null when the command isn't one of the table's.
template <typename Row, size_t size>
const Row* Find(const Row (&table)[size], Command command) {
  const Row* row = std::ranges::find(table, command, &Row::command);
  return row == std::end(table) ? nullptr : row;
}

}  // namespace

CommandState CLKFormsView::GetCommandState(Command command) const {
  switch (command) {
    case Command::kUndo:
      return {};
    case Command::kPaste:
      return {.isEnabled = CanPaste()};
    case Command::kSelectAll:
      return {.isEnabled = !document_.GetObjects().empty()};
    case Command::kGridSettings:
      return {.isEnabled = true};
    case Command::kSnapToGrid:
      return {.isEnabled = true, .isChecked = grid_.isSnapping};
    default:
      break;
  }
  if (const ToolCommand* tool = Find(kTools, command)) {
    return {.isEnabled = true, .isChecked = CFormTool::CurrentId() == tool->tool};
  }
  if (Find(kStyles, command)) {
    const std::optional<bool> style = GetCommonStyle(command);
    return {.isEnabled = style.has_value(), .isChecked = style.value_or(false)};
  }
  if (const AlignCommand* align = Find(kAlignments, command)) {
    return {.isEnabled = selection_.AllHaveTextStyle(),
            .isChecked = selection_.GetCommonAlignment() == align->alignment};
  }
  // What is left, such as cut, copy, delete, moves and order, needs a selected element. Copying an
  // empty selection would replace what the clipboard holds.
  return {.isEnabled = !selection_.IsEmpty()};
}

void CLKFormsView::DoCommand(Command command) {
  if (const ToolCommand* tool = Find(kTools, command)) {
    // A text that is still being written is closed before another tool takes the mouse.
    CloseText();
    CFormTool::SetCurrent(tool->tool);
  }
  if (Find(kStyles, command)) OnToggleStyle(command);
  if (const MoveCommand* move = Find(kMoves, command)) MoveSelection(move->delta);
  if (const OrderCommand* order = Find(kOrders, command)) {
    // The elements change places one by one, in the order of the selection.
    for (CBaseObject* object : selection_) (document_.*order->move)(object);
  }
  if (const AlignCommand* align = Find(kAlignments, command)) OnAlign(align->alignment);
  switch (command) {
    case Command::kCut:
      OnEditCut();
      break;
    case Command::kCopy:
      OnEditCopy();
      break;
    case Command::kPaste:
      OnEditPaste();
      break;
    case Command::kDelete:
      OnEditClear();
      break;
    case Command::kSelectAll:
      OnEditSelectAll();
      break;
    case Command::kGridSettings:
      OnGridSettings();
      break;
    case Command::kSnapToGrid:
      // Only the flag changes: elements stay where they are until something snaps them.
      grid_.isSnapping = !grid_.isSnapping;
      break;
    default:
      break;
  }
  emit StateChanged();
}

void CLKFormsView::OnGridSettings() {
  CGridSettingsDlg dialog(grid_, this);
  if (RunDialog(dialog) != QDialog::Accepted) return;
  grid_ = dialog.Grid();
  // The grid may look different everywhere, so the whole page is painted again.
  InvalidateArea(PageRect());
}

std::optional<bool> CLKFormsView::GetCommonStyle(Command command) const {
  // This check comes first because the lambda below uses GetTextStyle without looking for null.
  if (!selection_.AllHaveTextStyle()) return std::nullopt;
  // The command must be one of kStyles, since the result of Find is used unchecked. Both callers
  // in this file see to that.
  const auto isSet = Find(kStyles, command)->isSet;
  return std::ranges::all_of(selection_,
                             [&](CBaseObject* object) { return (object->GetTextStyle()->*isSet)(); });
}

void CLKFormsView::OnToggleStyle(Command command) {
  const auto set = Find(kStyles, command)->set;
  // A mixed selection is made uniform first. With one bold and one plain text the common style is
  // false, so both become bold; the next call finds true and makes both plain.
  const bool isWanted = GetCommonStyle(command) == false;
  for (CBaseObject* object : selection_) {
    if (CTextStyleManager* text = object->GetTextStyle()) (text->*set)(isWanted);
  }
}

void CLKFormsView::OnAlign(TextAlignment alignment) {
  for (CBaseObject* object : selection_) {
    if (CTextStyleManager* text = object->GetTextStyle()) text->SetAlignment(alignment);
  }
  // Set even when each text had this alignment before.
  document_.SetModifiedFlag();
}

}  // namespace lark
