/*
 * Turns selected form elements into bytes and back. The stream holds a count, then for each
 * element its class name and whatever that class's Serialize writes. Reading looks the name up in
 * a table, makes a blank element for the target document and lets its Deserialize fill it.
 */
#include "formeditor/object_clipboard.h"

#include <QDataStream>
#include <QIODevice>
#include <algorithm>
#include <string_view>

#include "formeditor/base_ole_obj.h"
#include "formeditor/checkbox.h"
#include "formeditor/edit_text.h"
#include "formeditor/forms_doc.h"
#include "formeditor/picture.h"
#include "formeditor/shapes.h"
#include "formeditor/static_text.h"

namespace lark {
namespace {

// Fixed, so that both directions encode Qt's types alike even when the two programs run with
// different Qt releases.
constexpr QDataStream::Version kStreamVersion = QDataStream::Qt_6_0;

template <typename Class>
std::unique_ptr<CBaseObject> Make(CLKFormsDoc& document) {
  return std::make_unique<Class>(document, QRect());
}

std::unique_ptr<CBaseObject> MakeOleObj(CLKFormsDoc& document) {
  return std::make_unique<CBaseOleObj>(document, QPoint(), QImage());
}

struct ObjectClass {
  std::string_view name;
  std::unique_ptr<CBaseObject> (*make)(CLKFormsDoc&);
};
// The names must equal what GetClassName() returns. An element whose class has no row here can be
// copied, but pasting it fails along with its whole selection.
constexpr ObjectClass kClasses[] = {
    {"CStaticText", Make<CStaticText>},
    {"CEditText", Make<CEditText>},
    {"CCheckbox", Make<CCheckbox>},
    {"CPicture", Make<CPicture>},
    {"CLineShape", Make<CLineShape>},
    {"CRectangleShape", Make<CRectangleShape>},
    {"CRoundRectangleShape", Make<CRoundRectangleShape>},
    {"CEllipseShape", Make<CEllipseShape>},
    {"CBaseOleObj", MakeOleObj},
};

// Null when the stream holds no whole element.
std::unique_ptr<CBaseObject> ReadObject(QDataStream& stream, CLKFormsDoc& document) {
  QByteArray name;
  stream >> name;
  // A failed read leaves the name empty, which matches no row.
  const auto found =
      std::ranges::find(kClasses, std::string_view(name.constData(), name.size()), &ObjectClass::name);
  if (found == std::end(kClasses)) return nullptr;
  std::unique_ptr<CBaseObject> object = found->make(document);
  object->Deserialize(stream);
  // QDataStream doesn't throw: past the end it hands out zeros and empty values, so only the
  // status tells a whole element from a cut one.
  return stream.status() == QDataStream::Ok ? std::move(object) : nullptr;
}

}  // namespace

QByteArray SerializeObjects(const CSelectedObjectList& objects) {
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream.setVersion(kStreamVersion);
  stream << static_cast<quint32>(objects.GetCount());
  for (const CBaseObject* object : objects) {
    // A bare char pointer would be written with its terminating zero, and the lookup would then
    // find no class.
    stream << QByteArray(object->GetClassName());
    object->Serialize(stream);
  }
  return bytes;
}

std::optional<std::vector<std::unique_ptr<CBaseObject>>> DeserializeObjects(const QByteArray& bytes,
                                                                            CLKFormsDoc& document) {
  std::vector<std::unique_ptr<CBaseObject>> objects;
  QDataStream stream(bytes);
  stream.setVersion(kStreamVersion);
  quint32 count = 0;
  // The count comes from the bytes, so no memory is reserved by it: a huge one ends at the first
  // element that can't be read.
  for (stream >> count; count > 0; --count) {
    objects.push_back(ReadObject(stream, document));
    if (!objects.back()) return std::nullopt;
  }
  // Also catches empty input, where the count reads as 0 and the loop doesn't run.
  if (stream.status() != QDataStream::Ok || !stream.atEnd()) return std::nullopt;
  return objects;
}

}  // namespace lark
