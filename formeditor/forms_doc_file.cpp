#include <QSet>
#include <algorithm>
#include <numeric>
#include <utility>

#include "formeditor/checkbox.h"
#include "formeditor/form_file_format.h"
#include "formeditor/form_texts.h"
#include "formeditor/form_units.h"
#include "formeditor/forms_doc.h"
#include "formeditor/picture.h"
#include "formeditor/shapes.h"
#include "formeditor/static_text.h"
#include "foundation/errors.h"
#include "platform/files.h"
#include "platform/message_box.h"
#include "platform/paths.h"

namespace lark {
namespace {

// Other programs write this type; nothing of it shows.
constexpr int kTwoByteRecord = 4;

// A message carries its form from the form's rectangle on, and no more than this of it. The body field stands
// last: it would be cut off.
constexpr size_t kMaxSizeInMessage = 32767;
constexpr size_t kSmallestRecord = 10;

constexpr unsigned kForAllUsers = 0644;
constexpr unsigned kForOwner = 0600;

void ShowError(FormString text, FormString caption) {
  MessageBox(kNoWindow, LoadString(text), LoadString(caption), kBoxOk | kBoxIconExclamation);
}

// Where a picture ends inside a tile, the rest of the tile would hide what stands beside the picture.
void ClearTileEnds(const CLKFormsDoc::ObjectList& objects) {
  std::vector<CPicture*> tiles;
  QSet<QPoint> corners;
  for (const std::unique_ptr<CBaseObject>& object : objects) {
    auto* tile = dynamic_cast<CPicture*>(object.get());
    if (!tile) continue;
    tiles.push_back(tile);
    corners.insert(tile->GetBounds().topLeft());
  }
  for (CPicture* tile : tiles) {
    const QRect bounds = tile->GetBounds();
    tile->ClearEnds(!corners.contains({RightEdge(bounds), bounds.top()}),
                    !corners.contains({bounds.left(), BottomEdge(bounds)}));
  }
}

}  // namespace

bool CLKFormsDoc::OnOpenDocument(std::string_view path) {
  try {
    const std::optional<std::string> contents = ReadWholeFile(path);
    if (!contents) throw data_corrupt("can't be read");
    BigEndianReader file(*contents);
    const FrmHeader header = FrmHeader::Read(file);
    file.Long();  // the length of what follows
    objects_ = ReadObjects(file);
    ClearTileEnds(objects_);
    BringSubjectForward();
    RevealWithin(GetSubjectField());
    RevealWithin(GetBodyField());
    place_.title = header.GetTitle();
  } catch (const data_corrupt&) {
    ShowError(FormString::kOpenFailed, FormString::kOpenErrorCaption);
    return false;
  }
  place_.path = path;
  SetModifiedFlag(false);
  emit PlaceChanged();
  return true;
}

CLKFormsDoc::ObjectList CLKFormsDoc::ReadObjects(BigEndianReader& file) {
  ReadFrmRect(file);  // of the whole form
  ObjectList objects;
  for (auto count = static_cast<int16_t>(file.Word()); count > 0; --count) {
    const QRect bounds = ReadFrmRect(file).translated(0, -kFrmTopOffset);
    const int type = file.Word() & 0xFF;
    if (type == kTwoByteRecord) {
      file.Skip(2);
    } else {
      objects.push_back(CreateObject(static_cast<ObjectType>(type), bounds, file));
    }
  }
  return objects;
}

// Files hold the subject field first, wherever it stood: a frame around it would hide it now. It goes as far
// to the front as it can and still be the first field.
void CLKFormsDoc::BringSubjectForward() {
  const auto subject = Find(GetSubjectField());
  if (subject == objects_.end()) return;
  const auto isField = [](const auto& object) { return object->GetTypeCode() == ObjectType::kEditText; };
  std::rotate(subject, subject + 1, std::find_if(subject + 1, objects_.end(), isField));
}

// What lies within the field was drawn on it: the field goes behind that, but not behind a frame around it.
void CLKFormsDoc::RevealWithin(const CEditText* field) {
  const auto place = Find(field);
  if (place == objects_.end()) return;
  const QRect& bounds = field->GetBounds();
  const auto isWithin = [&](const auto& object) {
    return bounds != object->GetBounds() && bounds.contains(object->GetOpaqueRect());
  };
  const auto isFrame = [&](const auto& object) {
    return bounds.intersects(object->GetOpaqueRect()) && !isWithin(object);
  };
  const auto first = std::find_if(std::reverse_iterator(place), objects_.rend(), isFrame).base();
  std::rotate(std::find_if(first, place, isWithin), place, place + 1);
}

std::unique_ptr<CBaseObject> CLKFormsDoc::CreateObject(ObjectType type, const QRect& bounds,
                                                       BigEndianReader& file) {
  std::unique_ptr<CBaseObject> object;
  switch (type) {
    case ObjectType::kStaticText:
      object = std::make_unique<CStaticText>(*this, bounds);
      break;
    case ObjectType::kShape:
      object = CClosedShape::FromRecord(*this, bounds, file);
      break;
    case ObjectType::kPicture:
      object = std::make_unique<CPicture>(*this, bounds);
      break;
    case ObjectType::kEditText:
      object = std::make_unique<CEditText>(*this, bounds);
      break;
    case ObjectType::kCheckbox:
      object = std::make_unique<CCheckbox>(*this, bounds);
      break;
    case ObjectType::kLine:
      object = std::make_unique<CLineShape>(*this, bounds);
      break;
    default:
      throw data_corrupt("unknown element");
  }
  object->Read(file);
  return object;
}

bool CLKFormsDoc::DoSave(std::string_view path) {
  if (!GetSubjectField()) {
    MessageBox(kNoWindow, LoadString(FormString::kNoSubjectField), LoadString(FormString::kIncompleteCaption),
               kBoxOk | kBoxIconInformation);
    return false;
  }
  std::optional<FormPlace> place = place_;
  place->path = path;
  if (path.empty()) place = choosePlace_(place_);
  if (!place || !OnSaveDocument(*place)) return false;

  // If it can't be deleted, the user sees both forms in the list.
  if (!place->replacedPath.empty() && HostPath(place->replacedPath) != HostPath(place->path)) {
    DeleteFile(place->replacedPath);
  }
  place->replacedPath.clear();
  place_ = *std::move(place);
  emit PlaceChanged();
  return true;
}

bool CLKFormsDoc::OnSaveDocument(const FormPlace& place) {
  const std::optional<std::string> file = MakeFile(place.title);
  if (!file) {
    ShowError(FormString::kPicturesTooLarge, FormString::kSaveErrorCaption);
    return false;
  }
  // A file can be replaced without the right to write to it: one that is read-only must be spared here.
  const std::optional<FileInfo> old = GetFileInfo(place.path);
  const bool isProtected = old && old->isReadOnly;
  const unsigned mode = place.access == FormAccess::kShared ? kForAllUsers : kForOwner;
  if (isProtected || WriteWholeFile(place.path, *file, mode) != FileError::kNone) {
    ShowError(FormString::kSaveFailed, FormString::kSaveErrorCaption);
    return false;
  }
  SetModifiedFlag(false);
  return true;
}

std::optional<std::string> CLKFormsDoc::MakeFile(const std::string& title) const {
  // Counted before they are made: a picture may be stretched so far that its records would fill the memory.
  if (GetRecordCount() > kMaxSizeInMessage / kSmallestRecord) return std::nullopt;
  BigEndianWriter file;
  FrmHeader header;
  header.SetFileType(FormKind::kPlain);
  header.SetTitle(title);
  header.Write(file);
  file.Long(0);
  const size_t bodyAt = file.Size();
  WriteObjects(file);
  const size_t bodySize = file.Size() - bodyAt;
  if (bodySize > kMaxSizeInMessage) return std::nullopt;
  file.SetLong(FrmHeader::kSize, static_cast<uint32_t>(bodySize));
  return file.Record();
}

size_t CLKFormsDoc::GetRecordCount() const {
  return std::accumulate(objects_.begin(), objects_.end(), size_t{0}, [](size_t count, const auto& object) {
    return count + static_cast<size_t>(object->GetRecordCount());
  });
}

void CLKFormsDoc::WriteObjects(BigEndianWriter& file) const {
  int right = 0;
  int bottom = 0;
  for (const std::unique_ptr<CBaseObject>& object : objects_) {
    right = std::max(right, RightEdge(object->GetBounds()));
    bottom = std::max(bottom, BottomEdge(object->GetBounds()));
  }
  WriteFrmRect(file, RectOfEdges(0, 0, right, bottom + kFrmTopOffset));
  file.Word(static_cast<uint16_t>(GetRecordCount()));

  // Readers take the first field for the subject and the last one for the body.
  CBaseObject* const subject = GetSubjectField();
  CBaseObject* const body = GetBodyField();
  if (subject) subject->Write(file);
  for (const std::unique_ptr<CBaseObject>& object : objects_) {
    if (object.get() != subject && object.get() != body) object->Write(file);
  }
  if (body) body->Write(file);
}

}  // namespace lark
