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

bool HasStyle(const CTextStyleManager& text, Command style) {
  if (style == Command::kBold) return text.IsBold();
  return style == Command::kItalic ? text.IsItalic() : text.IsUnderline();
}

void SetStyle(CTextStyleManager& text, Command style, bool isSet) {
  if (style == Command::kBold) text.SetBold(isSet);
  if (style == Command::kItalic) text.SetItalic(isSet);
  if (style == Command::kUnderline) text.SetUnderline(isSet);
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
    case Command::kBold:
    case Command::kItalic:
    case Command::kUnderline: {
      const std::optional<bool> style = GetCommonStyle(command);
      return {.isEnabled = style.has_value(), .isChecked = style.value_or(false)};
    }
    default:
      break;
  }
  if (const auto* tool = std::ranges::find(kTools, command, &ToolCommand::command);
      tool != std::end(kTools)) {
    return {.isEnabled = true, .isChecked = CFormTool::CurrentId() == tool->tool};
  }
  if (const auto* align = std::ranges::find(kAlignments, command, &AlignCommand::command);
      align != std::end(kAlignments)) {
    return {.isEnabled = selection_.AllHaveTextStyle(),
            .isChecked = selection_.GetCommonAlignment() == align->alignment};
  }
  return {.isEnabled = !selection_.IsEmpty()};
}

void CLKFormsView::DoCommand(Command command) {
  if (const auto* tool = std::ranges::find(kTools, command, &ToolCommand::command);
      tool != std::end(kTools)) {
    CloseText();
    CFormTool::SetCurrent(tool->tool);
  }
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
      grid_.isSnapping = !grid_.isSnapping;
      break;
    case Command::kMoveForward:
      OnMoveInOrder(&CLKFormsDoc::MoveForward);
      break;
    case Command::kMoveBackward:
      OnMoveInOrder(&CLKFormsDoc::MoveBackward);
      break;
    case Command::kMoveToFront:
      OnMoveInOrder(&CLKFormsDoc::MoveToFront);
      break;
    case Command::kMoveToBack:
      OnMoveInOrder(&CLKFormsDoc::MoveToBack);
      break;
    case Command::kMoveUp:
      MoveSelection({0, -1});
      break;
    case Command::kMoveDown:
      MoveSelection({0, 1});
      break;
    case Command::kMoveLeft:
      MoveSelection({-1, 0});
      break;
    case Command::kMoveRight:
      MoveSelection({1, 0});
      break;
    case Command::kBold:
    case Command::kItalic:
    case Command::kUnderline:
      OnToggleStyle(command);
      break;
    case Command::kAlignLeft:
    case Command::kAlignCenter:
    case Command::kAlignRight:
      OnAlign(command);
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
  InvalidateArea(PageRect());
}

void CLKFormsView::OnMoveInOrder(void (CLKFormsDoc::*moveObject)(CBaseObject*)) {
  for (CBaseObject* object : selection_) (document_.*moveObject)(object);
}

std::optional<bool> CLKFormsView::GetCommonStyle(Command style) const {
  if (!selection_.AllHaveTextStyle()) return std::nullopt;
  return std::ranges::all_of(selection_,
                             [&](CBaseObject* object) { return HasStyle(*object->GetTextStyle(), style); });
}

void CLKFormsView::OnToggleStyle(Command style) {
  const bool isSet = GetCommonStyle(style) == false;
  for (CBaseObject* object : selection_) {
    if (CTextStyleManager* text = object->GetTextStyle()) SetStyle(*text, style, isSet);
  }
}

void CLKFormsView::OnAlign(Command alignment) {
  const AlignCommand* align = std::ranges::find(kAlignments, alignment, &AlignCommand::command);
  for (CBaseObject* object : selection_) {
    if (CTextStyleManager* text = object->GetTextStyle()) text->SetAlignment(align->alignment);
  }
}

}  // namespace lark
