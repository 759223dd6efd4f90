/*
 * Carries elements, pictures and text between the page and the system clipboard. Paste prefers the
 * program's own elements, then lets the open text control take what it can, and embeds a picture
 * last. pasteOffset_ links the calls: copy and cut set it, and each successful paste of elements
 * raises it. Whether paste is offered comes from a list of formats stored beforehand, while the
 * paste itself asks the clipboard anew.
 */
#include <QApplication>
#include <QClipboard>
#include <QMimeData>

#include "formeditor/base_ole_obj.h"
#include "formeditor/editor_texts.h"
#include "formeditor/form_texts.h"
#include "formeditor/lk_forms_view.h"
#include "formeditor/object_clipboard.h"
#include "platform/message_box.h"

namespace lark {
namespace {

constexpr int kPasteStep = 8;

bool HasFormItems(const QMimeData* clip) { return clip && clip->hasFormat(kFormObjectsFormat); }

}  // namespace

void CLKFormsView::UpdateClipboardFormats() {
  const QMimeData* clip = QApplication::clipboard()->mimeData();
  clipboardFormats_ = clip ? clip->formats() : QStringList();
}

// Reads only the stored formats, so a menu can ask without waiting for another program. The two
// text formats count only while text_ exists.
bool CLKFormsView::CanPaste() const {
  const auto has = [](const char* format) { return clipboardFormats_.contains(format); };
  return has(kFormObjectsFormat) || has("application/x-qt-image") ||
         (text_ && (has("text/plain") || has("text/uri-list")));
}

// Copy, cut and delete take what is marked in the text that is being written; only without that, elements.
void CLKFormsView::OnEditCopy() {
  if (HasSelectedText()) {
    text_->copy();
    return;
  }
  auto* clip = new QMimeData;
  clip->setData(kFormObjectsFormat, SerializeObjects(selection_));
  // A single picture goes along as an image too, so that other programs can paste it.
  const auto* picture = dynamic_cast<const CBaseOleObj*>(selection_.GetHeadObject());
  if (picture && selection_.GetCount() == 1) clip->setImageData(picture->GetPicture());
  QApplication::clipboard()->setMimeData(clip);
  pasteOffset_ = kPasteStep;
}

void CLKFormsView::OnEditCut() {
  if (HasSelectedText()) {
    text_->cut();
    return;
  }
  OnEditCopy();
  OnEditClear();
  // Copy has set the offset to 8. With 0 the first paste puts the elements back where they were
  // cut, and the next one lies 8 further.
  pasteOffset_ = 0;
}

void CLKFormsView::OnEditClear() {
  if (HasSelectedText()) {
    text_->textCursor().removeSelectedText();
    return;
  }
  // Removal takes elements out of selection_, so the loop needs a list of its own.
  const CSelectedObjectList objects = selection_;
  for (CBaseObject* object : objects) document_.RemoveObject(object);
}

void CLKFormsView::OnEditSelectAll() {
  if (text_) {
    text_->selectAll();
    return;
  }
  for (const auto& object : document_.GetObjects()) Select(object.get(), true);
}

void CLKFormsView::OnEditPaste() {
  const QMimeData* clip = QApplication::clipboard()->mimeData();
  if (HasFormItems(clip)) {
    PasteFormItems(clip->data(kFormObjectsFormat));
  } else if (text_ && text_->canPaste()) {
    text_->paste();
  } else if (clip && clip->hasImage()) {
    PasteEmbeddedObject(qvariant_cast<QImage>(clip->imageData()));
  }
}

void CLKFormsView::PasteFormItems(const QByteArray& bytes) {
  Select(nullptr, false);
  std::optional<CLKFormsDoc::ObjectList> objects = DeserializeObjects(bytes, document_);
  if (!objects) {
    MessageBox(kNoWindow, LoadString(EditorText::kCantPaste), LoadString(EditorText::kProgramTitle),
               kBoxOk | kBoxIconExclamation);
    return;
  }
  if (!document_.HasRoomFor(*objects)) {
    MessageBox(kNoWindow, LoadString(EditorText::kPasteTooMuch), LoadString(FormString::kMaximumCaption),
               kBoxOk | kBoxIconInformation);
    return;
  }
  for (CBaseObject* object : document_.AddObjects(*std::move(objects))) Select(object, true);
  if (pasteOffset_ != 0) {
    MoveSelection({pasteOffset_, pasteOffset_});
    SnapSelectionToGrid(Handle::kInside);
  }
  // Without snapping, pastes of an element copied at (100, 100) land at (108, 108), then (116,
  // 116).
  pasteOffset_ += kPasteStep;
  UpdatePageSize();
}

void CLKFormsView::PasteEmbeddedObject(const QImage& picture) {
  if (picture.isNull()) {
    MessageBox(kNoWindow, LoadString(EditorText::kCantEmbed), LoadString(EditorText::kProgramTitle),
               kBoxOk | kBoxIconExclamation);
    return;
  }
  CBaseObject* object =
      document_.AddObject(std::make_unique<CBaseOleObj>(document_, GetEmbedPosition(), picture));
  if (!object) return;
  Select(object, false);
  UpdatePageSize();
}

}  // namespace lark
