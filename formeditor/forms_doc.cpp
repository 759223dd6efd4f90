/*
 * Keeps a form's elements in one list that runs from the back to the front, so that drawing, hit
 * testing and the choice of the subject and body fields all follow from its order. Elements are
 * owned by the list; callers get plain pointers, which hold until RemoveObject hands the ownership
 * back. Changes inside the list set the modified flag and go out as signals. The page size comes
 * from the default printer, which is asked on a thread of its own.
 */
#include "formeditor/forms_doc.h"

#include <QPrinter>
#include <QPrinterInfo>
#include <algorithm>
#include <chrono>
#include <future>
#include <thread>
#include <utility>

#include "formeditor/form_texts.h"
#include "formeditor/form_units.h"
#include "formeditor/picture.h"
#include "platform/message_box.h"
#include "platform/paths.h"

namespace lark {
namespace {

constexpr QSize kUsualPage(850, 1100);

struct TypeLimit {
  ObjectType type;
  size_t count;
};
// An element of these types counts twice: here and towards kMaxObjects.
constexpr TypeLimit kTypeLimits[] = {{ObjectType::kEditText, CLKFormsDoc::kMaxEditTexts},
                                     {ObjectType::kCheckbox, CLKFormsDoc::kMaxCheckboxes}};

size_t CountType(std::span<const std::unique_ptr<CBaseObject>> objects, ObjectType type) {
  return static_cast<size_t>(
      std::ranges::count(objects, type, [](const auto& object) { return object->GetTypeCode(); }));
}

// Tiles don't count: a large picture comes back from its file as many of them. The file's own limit holds.
size_t CountLimited(std::span<const std::unique_ptr<CBaseObject>> objects) {
  return static_cast<size_t>(std::ranges::count_if(objects, [](const auto& object) {
    const auto* picture = dynamic_cast<const CPicture*>(object.get());
    return !picture || !picture->IsTile();
  }));
}

// In hundredths of an inch; empty when there is no printer.
QSize AskDefaultPrinter() {
  const QPrinterInfo info = QPrinterInfo::defaultPrinter();
  if (info.isNull()) return {};
  // Scaled before rounding: 8.5 inches become 850, whereas toSize() alone would make them 9.
  return (QPrinter(info).pageRect(QPrinter::Inch).size() * 100).toSize();
}

// A print server may take a question and never answer it. So a thread of its own asks, one question at a
// time; an answer that comes late serves the next form.
QSize PageOfDefaultPrinter() {
  // Stays valid while a question is open, so no second thread starts; get() empties it, and the
  // next call asks anew. No lock guards it: call this from one thread only.
  static std::future<QSize> answer;
  std::chrono::seconds patience(0);
  if (!answer.valid()) {
    // Not std::async, whose future would wait in its destructor for a printer that may never
    // answer.
    std::packaged_task<QSize()> question(AskDefaultPrinter);
    answer = question.get_future();
    std::thread(std::move(question)).detach();
    // Only the call that asks waits; later ones just look whether the answer has come.
    patience = std::chrono::seconds(3);
  }
  return answer.wait_for(patience) == std::future_status::ready ? answer.get() : QSize();
}

}  // namespace

CLKFormsDoc::CLKFormsDoc() { UpdatePageSize(); }

CLKFormsDoc::~CLKFormsDoc() = default;

bool CLKFormsDoc::HasRoomFor(std::span<const std::unique_ptr<CBaseObject>> objects) const {
  if (CountLimited(objects_) + CountLimited(objects) > kMaxObjects) return false;
  // A type of which nothing is added isn't checked: a form whose file brought 30 fields still
  // takes a line, but no further field.
  return std::ranges::all_of(kTypeLimits, [&](const TypeLimit& limit) {
    const size_t added = CountType(objects, limit.type);
    return added == 0 || CountType(objects_, limit.type) + added <= limit.count;
  });
}

CBaseObject* CLKFormsDoc::AddObject(std::unique_ptr<CBaseObject> object) {
  ObjectList objects;
  objects.push_back(std::move(object));
  const std::vector<CBaseObject*> added = AddObjects(std::move(objects));
  return added.empty() ? nullptr : added.front();
}

std::vector<CBaseObject*> CLKFormsDoc::AddObjects(ObjectList objects) {
  std::vector<CBaseObject*> added;
  for (std::unique_ptr<CBaseObject>& object : objects) {
    // Asked one by one against the grown list: with 24 fields present, the first of three new ones
    // goes in and two are refused, yet a line after them may still fit.
    if (!HasRoomFor({&object, 1})) continue;
    added.push_back(object.get());
    objects_.push_back(std::move(object));
    // Only now, as OnObjectChange ignores elements that aren't in the list.
    added.back()->Changed();
  }
  // Moved elements leave null pointers behind, so the size is still the number offered.
  if (added.size() < objects.size()) {
    MessageBox(kNoWindow, LoadString(FormString::kMaximumReached), LoadString(FormString::kMaximumCaption),
               kBoxOk | kBoxIconInformation);
  }
  return added;
}

std::unique_ptr<CBaseObject> CLKFormsDoc::RemoveObject(CBaseObject* object) {
  const auto place = Find(object);
  if (place == objects_.end()) return nullptr;
  std::unique_ptr<CBaseObject> removed = std::move(*place);
  objects_.erase(place);
  SetModifiedFlag();
  emit ObjectRemoved(object);
  return removed;
}

CLKFormsDoc::ObjectList::iterator CLKFormsDoc::Find(const CBaseObject* object) {
  // Compares addresses only, so null is allowed and finds nothing.
  return std::ranges::find(objects_, object, [](const auto& other) { return other.get(); });
}

void CLKFormsDoc::MoveForward(CBaseObject* object) {
  const auto place = Find(object);
  // Trades places with the next element in the list, whether or not the two overlap.
  if (place != objects_.end() && place + 1 != objects_.end()) std::iter_swap(place, place + 1);
  object->Changed();
}

void CLKFormsDoc::MoveBackward(CBaseObject* object) {
  const auto place = Find(object);
  if (place != objects_.end() && place != objects_.begin()) std::iter_swap(place, place - 1);
  object->Changed();
}

void CLKFormsDoc::MoveToFront(CBaseObject* object) {
  const auto place = Find(object);
  // The others keep their order: B to the front turns A B C D into A C D B.
  if (place != objects_.end()) std::rotate(place, place + 1, objects_.end());
  object->Changed();
}

void CLKFormsDoc::MoveToBack(CBaseObject* object) {
  const auto place = Find(object);
  if (place != objects_.end()) std::rotate(objects_.begin(), place, place + 1);
  object->Changed();
}

CBaseObject* CLKFormsDoc::ObjectAt(const QPoint& point, const CSelectedObjectList& selection) const {
  for (auto object = objects_.rbegin(); object != objects_.rend(); ++object) {
    const bool isHit = selection.Contains(object->get())
                           ? (*object)->Intersects(QRect(point, QSize(1, 1)), true)
                           : (*object)->GetOpaqueRect().contains(point);
    if (isHit) return object->get();
  }
  return nullptr;
}

void CLKFormsDoc::DrawObjects(QPainter& painter, DrawTarget target, const QRect& area,
                              const CSelectedObjectList& selection) const {
  for (const std::unique_ptr<CBaseObject>& object : objects_) {
    const ObjectTracker tracker = object->GetTracker();
    if (!tracker.GetTrueRect().intersects(area)) continue;
    object->Draw(painter, target);
    // Drawn right after its element, so elements further in front cover the tracker too.
    if (target == DrawTarget::kScreen && selection.Contains(object.get())) tracker.Draw(painter);
  }
}

CEditText* CLKFormsDoc::GetSubjectField() const { return FindField(false); }
CEditText* CLKFormsDoc::GetBodyField() const { return FindField(true); }

// The search starts at the back, so reordering fields can change which one is the subject.
CEditText* CLKFormsDoc::FindField(bool hasScrollBar) const {
  for (const std::unique_ptr<CBaseObject>& object : objects_) {
    auto* field = dynamic_cast<CEditText*>(object.get());
    if (field && field->HasScrollBar() == hasScrollBar) return field;
  }
  return nullptr;
}

bool CLKFormsDoc::IsAt(std::string_view path) const {
  // A form without a file is nowhere, even when the path asked for is empty.
  return !place_.path.empty() && HostPath(place_.path) == HostPath(path);
}

void CLKFormsDoc::SetAccess(FormAccess access, int owner) {
  place_.access = access;
  place_.owner = owner;
  emit PlaceChanged();
}

void CLKFormsDoc::LeaveFile() {
  // Title, access and owner stay, and DoSave proposes them to the place chooser.
  place_.path.clear();
  SetModifiedFlag();
  emit PlaceChanged();
}

void CLKFormsDoc::SetModifiedFlag(bool isModified) {
  if (isModified == isModified_) return;
  isModified_ = isModified;
  emit ModifiedChanged(isModified);
}

void CLKFormsDoc::UpdatePageSize() {
  QSize size = PageOfDefaultPrinter();
  // Covers both a missing printer and one that hasn't answered yet.
  if (size.isEmpty()) size = kUsualPage;
  if (size == pageSize_) return;
  pageSize_ = size;
  emit PageSizeChanged();
}

void CLKFormsDoc::OnObjectChange(CBaseObject& object, const QRect& area) {
  if (Find(&object) == objects_.end()) return;
  SetModifiedFlag();
  emit ObjectChanged(&object, area);
}

}  // namespace lark
