#pragma once

#include <QObject>
#include <QPainter>
#include <QSize>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "formeditor/base_object.h"
#include "formeditor/edit_text.h"
#include "formeditor/forms_folders.h"
#include "formeditor/selected_object_list.h"

namespace lark {

// Where a form is saved, and who may use it there.
struct FormPlace {
  std::string title = {};
  FormAccess access = FormAccess::kShared;
  int owner = 0;  // of a personal form: place in ListOwners
  std::string path = {};
  // The file of another form that the user agreed to replace; it goes once the new file is in place.
  std::string replacedPath = {};
};

// A form: its elements from the back to the front, its title and its file. Views and dialogs hear what
// happens by signals.
class CLKFormsDoc : public QObject {
  Q_OBJECT

 public:
  // Limits for what the user adds. A file's own elements all come in. Pictures of one tile don't count.
  static constexpr size_t kMaxObjects = 100;
  static constexpr size_t kMaxEditTexts = 25;
  static constexpr size_t kMaxCheckboxes = 25;

  using ObjectList = std::vector<std::unique_ptr<CBaseObject>>;

  CLKFormsDoc();
  ~CLKFormsDoc() override;

  // From the back to the front.
  const ObjectList& GetObjects() const { return objects_; }

  // Puts the element in front of all others and answers it. Beyond the limits the user is told, the element
  // is gone, and the answer is null.
  CBaseObject* AddObject(std::unique_ptr<CBaseObject> object);
  // The same for several: as many as fit, with one message for all others.
  std::vector<CBaseObject*> AddObjects(ObjectList objects);
  // Whether all of them fit.
  bool HasRoomFor(std::span<const std::unique_ptr<CBaseObject>> objects) const;
  // Takes the element out of the form; null when it isn't there. ObjectRemoved comes while it still lives.
  std::unique_ptr<CBaseObject> RemoveObject(CBaseObject* object);

  // The order of drawing. Marks the form modified also when the element stands there already.
  void MoveForward(CBaseObject* object);
  void MoveBackward(CBaseObject* object);
  void MoveToFront(CBaseObject* object);
  void MoveToBack(CBaseObject* object);

  // The topmost element at a point, or null. The handles of selected elements belong to them.
  CBaseObject* ObjectAt(const QPoint& point, const CSelectedObjectList& selection) const;

  // Draws what meets the area, all in form units. On the screen the selected elements get their trackers.
  void DrawObjects(QPainter& painter, DrawTarget target, const QRect& area,
                   const CSelectedObjectList& selection) const;

  // The first field without scroll bar, and the one that has it; null when there is none.
  CEditText* GetSubjectField() const;
  CEditText* GetBodyField() const;

  const std::string& GetTitle() const { return place_.title; }
  const std::string& GetPathName() const { return place_.path; }
  // Whether this is the form's file, however the path spells it.
  bool IsAt(std::string_view path) const;
  // Who may use the form; the next save offers it.
  void SetAccess(FormAccess access, int owner);
  // The file isn't the form's any more: the next save asks for a new place.
  void LeaveFile();

  bool IsModified() const { return isModified_; }
  void SetModifiedFlag(bool isModified = true);

  // In hundredths of an inch: what the default printer can print on, or 8.5 x 11 inches.
  const QSize& GetPageSize() const { return pageSize_; }
  void UpdatePageSize();

  // Fills a new document that no view shows yet. On a failure the user is told, and the document stays empty.
  bool OnOpenDocument(std::string_view path);

  // Asks for the place of a form that has none yet or gets another one; none when the user cancels.
  using PlaceChooser = std::function<std::optional<FormPlace>(const FormPlace& proposal)>;
  void SetPlaceChooser(PlaceChooser chooser) { choosePlace_ = std::move(chooser); }

  // Saves to the path, or where the user wants it when that is empty. False when he cancels, and after a
  // failure, of which he is told: then neither the document nor any file has changed.
  bool DoSave(std::string_view path);

 signals:
  // An element is new, or has changed its place, its look or its data. The area needs painting.
  void ObjectChanged(CBaseObject* object, const QRect& area);
  void ObjectRemoved(CBaseObject* object);
  void ModifiedChanged(bool isModified);
  // Title, path, access or owner.
  void PlaceChanged();
  void PageSizeChanged();

 private:
  friend class CBaseObject;
  friend class CEditText;

  // The element may still be on its way into the form: then nobody needs to hear of it.
  void OnObjectChange(CBaseObject& object, const QRect& area);
  ObjectList::iterator Find(const CBaseObject* object);
  CEditText* FindField(bool hasScrollBar) const;

  // The old file stays until the new one is complete.
  bool OnSaveDocument(const FormPlace& place);
  // None when the form doesn't fit into a message.
  std::optional<std::string> MakeFile(const std::string& title) const;
  size_t GetRecordCount() const;
  void WriteObjects(BigEndianWriter& file) const;

  // What is damaged throws data_corrupt.
  ObjectList ReadObjects(BigEndianReader& file);
  void BringSubjectForward();
  void RevealWithin(const CEditText* field);
  std::unique_ptr<CBaseObject> CreateObject(ObjectType type, const QRect& bounds, BigEndianReader& file);

  FormPlace place_;
  bool isModified_ = false;
  QSize pageSize_;
  PlaceChooser choosePlace_;
  // Elements clear it when they go, so it is declared before them.
  CEditText* scrollBarField_ = nullptr;
  ObjectList objects_;
};

}  // namespace lark
