#pragma once

#include <QByteArray>
#include <memory>
#include <optional>
#include <vector>

#include "formeditor/selected_object_list.h"

namespace lark {

// The clipboard's name for elements of forms.
inline constexpr char kFormObjectsFormat[] = "MFC Draw Sample";

QByteArray SerializeObjects(const CSelectedObjectList& objects);

// New elements for the document, which aren't part of it yet. The bytes may come from any program: none when
// anything about them is off.
std::optional<std::vector<std::unique_ptr<CBaseObject>>> DeserializeObjects(const QByteArray& bytes,
                                                                            CLKFormsDoc& document);

}  // namespace lark
