/*
 * Shows the selected element in tabs and writes what the user changes straight into it. The frame
 * passes its selection to the sheet, which builds the page for the element's type, puts the
 * location page behind it and loads both. From then on a page's onChange leads through
 * StoreToObject into the element, and a change made elsewhere comes back through the document's
 * ObjectChanged signal. While object_ is null, loading and storing do nothing.
 */
#include "formeditor/property_sheet.h"

#include <QVBoxLayout>
#include <algorithm>

#include "formeditor/editor_texts.h"

namespace lark {
namespace {

// With null in make, an element of the type gets the location page alone.
struct TypePage {
  ObjectType type;
  EditorText title;
  std::unique_ptr<CPropertyPage> (*make)();
};

template <typename Page>
std::unique_ptr<CPropertyPage> Make() {
  return std::make_unique<Page>();
}

// ShowPages uses what it finds here without a test for the end, so each type that can be shown
// needs a row.
constexpr TypePage kTypePages[] = {
    {ObjectType::kStaticText, EditorText::kStaticTextProperties, Make<CStaticTextPage>},
    {ObjectType::kShape, EditorText::kShapeProperties, Make<CShapePage>},
    {ObjectType::kPicture, EditorText::kPictureProperties, nullptr},
    {ObjectType::kNone, EditorText::kPictureProperties, nullptr},
    {ObjectType::kEditText, EditorText::kEditTextProperties, Make<CEditTextPage>},
    {ObjectType::kCheckbox, EditorText::kCheckboxProperties, Make<CCheckBoxPage>},
    {ObjectType::kLine, EditorText::kLineProperties, Make<CLinePage>},
};

}  // namespace

CModelessShapePropSheet::CModelessShapePropSheet()
    : locationPage_(std::make_unique<CLocationPage>()), noDataPage_(std::make_unique<QLabel>()) {
  locationPage_->onChange = [this] { StoreToObject(); };
  // The element may settle for other bounds than were typed: the thickness of a line becomes 8
  // again.
  locationPage_->onFinish = [this] { LoadFromObject(); };
  noDataPage_->setAlignment(Qt::AlignCenter);
}

// The pages belong to this object, not to the window that holds them.
CModelessShapePropSheet::~CModelessShapePropSheet() { RemoveAllPages(); }

void CModelessShapePropSheet::ShowObject(CBaseObject& object) {
  if (object_ == &object) {
    LoadFromObject();
    return;
  }
  disconnect(watch_);
  // With no element set, a page that reports a change while the tabs are rebuilt stores nothing.
  object_ = nullptr;
  ShowPages(object);
  object_ = &object;
  LoadFromObject();
  // The signal tells of any element in the document, hence the comparison. The next element may
  // belong to another document, so the connection is made anew for it.
  watch_ =
      connect(&object.GetDocument(), &CLKFormsDoc::ObjectChanged, this, [this](const CBaseObject* changed) {
        if (changed == object_) LoadFromObject();
      });
}

void CModelessShapePropSheet::ShowPages(CBaseObject& object) {
  const int active = currentIndex();
  const TypePage& type = *std::ranges::find(kTypePages, object.GetTypeCode(), &TypePage::type);
  // This comes before typePage_ is replaced, since the assignment deletes the old page, which
  // mustn't still sit in a tab.
  RemoveAllPages();
  typePage_ = type.make ? type.make() : nullptr;
  if (typePage_) {
    typePage_->onChange = [this] { StoreToObject(); };
    addTab(typePage_.get(), "General");
  }
  addTab(locationPage_.get(), "Location");
  // The user stays on his tab if there is one: from tab 1 of a text to a picture, whose count is
  // 1, he gets to tab 0.
  setCurrentIndex(active < count() ? active : 0);
  window()->setWindowTitle(EditorString(type.title));
}

void CModelessShapePropSheet::ShowNothingSelected() {
  ShowNoDataPage(EditorString(EditorText::kNothingSelected));
}

void CModelessShapePropSheet::ShowSeveralSelected() {
  ShowNoDataPage(EditorString(EditorText::kSeveralSelected));
}

void CModelessShapePropSheet::ShowFirstPage() {
  setCurrentIndex(0);
  // The cast holds while an element is set. Without one, tab 0 may be the plain label.
  if (object_) static_cast<CPropertyPage*>(widget(0))->TakeFocus();
}

void CModelessShapePropSheet::ShowNoDataPage(const QString& text) {
  disconnect(watch_);
  object_ = nullptr;
  noDataPage_->setText(text);
  if (currentWidget() == noDataPage_.get()) return;
  RemoveAllPages();
  addTab(noDataPage_.get(), "General");
}

// Not while the user is at it: half a number would be replaced under his hands.
void CModelessShapePropSheet::LoadFromObject() {
  if (!object_ || isStoring_) return;
  if (typePage_) typePage_->LoadFromObject(*object_);
  locationPage_->LoadFromObject(*object_);
}

// Only the page that the user works on: the others may show the element as it was.
void CModelessShapePropSheet::StoreToObject() {
  if (!object_) return;
  isStoring_ = true;
  static_cast<CPropertyPage*>(currentWidget())->StoreToObject(*object_);
  isStoring_ = false;
}

void CModelessShapePropSheet::RemoveAllPages() {
  while (count() > 0) {
    QWidget* page = widget(0);
    removeTab(0);
    // A removed page is still a child of the tab widget's inside. Without a parent it belongs to
    // its unique_ptr alone.
    page->setParent(nullptr);
  }
}

CPropertySheetFrame::CPropertySheetFrame(QWidget* parent)
    : QDialog(parent, Qt::Tool), sheet_(new CModelessShapePropSheet) {
  setWindowTitle(EditorString(EditorText::kObjectProperties));
  QVBoxLayout* layout = new QVBoxLayout(this);
  layout->setContentsMargins(6, 6, 6, 6);
  layout->addWidget(sheet_);
  resize(320, 200);
}

// A dialog goes to the middle of its parent whenever it is shown, unless the program has chosen its place.
void CPropertySheetFrame::done(int result) {
  if (isVisible()) move(pos());
  QDialog::done(result);
}

void CPropertySheetFrame::ShowSelection(const CSelectedObjectList& selection) {
  if (selection.IsEmpty()) {
    sheet_->ShowNothingSelected();
  } else if (selection.GetCount() == 1) {
    sheet_->ShowObject(*selection.GetHeadObject());
  } else {
    sheet_->ShowSeveralSelected();
  }
}

}  // namespace lark
