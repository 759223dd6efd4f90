/*
 * Holds the wording of the form editor's messages, captions and preset texts, each under a number.
 * Callers name a text by its enumerator, and the overload at the end turns that into the number by
 * which the general lookup finds it. A new text therefore needs both an enumerator and an entry in
 * the table.
 */
#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Texts of forms, their elements and their files.
enum class FormString : uint32_t {
  // The numbers are the keys of the lookup. They have gaps, so each is written out, and no two may
  // be equal.
  kNewText = 33456,
  kAskMoveScrollBar = 33465,
  kMaximumCaption = 33466,
  kMaximumReached = 33467,
  kIncompleteCaption = 33468,
  kNoSubjectField = 33469,
  kDateField = 33471,
  kTimeField = 33472,
  kSaveErrorCaption = 33473,
  kOpenErrorCaption = 33475,
  kOpenFailed = 33476,
  kDefaultFace = 33481,
  kSaveFailed = 33490,
  kPicturesTooLarge = 33491,
};

// An inline variable, so all source files that include this header share one table. Some entries
// are no messages: "<Date>" and "<Time>" are contents of fields, and "Arial" is a typeface.
inline const StringTable kFormStrings{
    {FormString::kNewText, "Double-click to edit text"},
    {FormString::kAskMoveScrollBar,
     "Only one edit text fields can have a scroll bar.\nDo you want this item to have the scroll bar and "
     "remove the attribute from the other edit text field?"},
    {FormString::kMaximumCaption, "Maximum Number of Items"},
    {FormString::kMaximumReached,
     "This form has the maximum number of items of this type.\nYou must remove some items before any more "
     "can be added."},
    {FormString::kIncompleteCaption, "Incomplete Form"},
    {FormString::kNoSubjectField,
     "A form must contain at least one edit text field for the subject of the message.\nThe subject field "
     "cannot have a scroll bar property.\nPlease add another edit text field or remove the scroll bar "
     "property from an existing edit text field."},
    {FormString::kDateField, "<Date>"},
    {FormString::kTimeField, "<Time>"},
    {FormString::kSaveErrorCaption, "Save Error"},
    {FormString::kOpenErrorCaption, "Open Error"},
    {FormString::kOpenFailed,
     "An error occurred opening the form.\nThe most likely cause is that the form was moved or deleted by "
     "another application. Try selecting a different form."},
    {FormString::kDefaultFace, "Arial"},
    {FormString::kSaveFailed,
     "The form could not be saved.\nThe disk may be full, or you may not be allowed to write there. What "
     "was saved before is unchanged."},
    {FormString::kPicturesTooLarge,
     "The form could not be saved: its pictures are too large to travel in a message.\nPlease make them "
     "smaller or remove some of them."},
};

// A scoped enum doesn't convert by itself. The cast selects the overload for plain numbers, so
// this doesn't call itself.
inline std::string LoadString(FormString text) { return LoadString(static_cast<uint32_t>(text)); }

}  // namespace lark
