#pragma once

#include <QString>
#include <cstdint>

#include "platform/desktop/display_text.h"
#include "platform/resources.h"

namespace lark {

// Texts of the editor's windows; those of forms and their files are in form_texts.h.
enum class EditorText : uint32_t {
  kProgramTitle = 57344,
  kCantEmbed = 102,
  kObjectProperties = 33446,
  kNothingSelected = 33447,
  kSeveralSelected = 33448,
  kStaticTextProperties = 33449,
  kEditTextProperties = 33450,
  kCheckboxProperties = 33451,
  kPictureProperties = 33452,
  kLineProperties = 33453,
  kShapeProperties = 33454,
  kSizeOutOfRange = 33457,
  kSizeNotANumber = 33458,
  kStandardBar = 33459,
  kFormTools = 33460,
  kStyles = 33461,
  kNoUserData = 33464,
  kPasteTooMuch = 33470,
  kNameIsUsed = 33474,
  kAboutExport = 33477,
  kAboutCredits = 33478,
  kVersion = 33479,
  kSharedReplyForm = 33480,
  kCantPaste = 33495,
  kCantPrint = 33496,
  kSaveChanges = 33497,
  kPurpose = 33498,
};

inline const StringTable kEditorTexts{
    {57344, "Larkspire Form Editor"},
    {102, "Failed to create object.  Make sure the object is entered in the system registry."},
    {33446, "Object Properties"},
    {33447, "Nothing selected"},
    {33448, "More than one item selected"},
    {33449, "Static Text Properties"},
    {33450, "Edit Text Properties"},
    {33451, "Checkbox Properties"},
    {33452, "Picture Properties"},
    {33453, "Line Properties"},
    {33454, "Shape Properties"},
    {33457, "The font size must be between 1 and 1638."},
    {33458, "This is not a valid number."},
    {33459, "Standard Toolbar"},
    {33460, "Form Tools"},
    {33461, "Styles"},
    {33464,
     "Cannot find any Larkspire Pro user data files.\nIf your data files are stored on a separate disk, "
     "please insert the disk and try again.\nIf you are using the 16-bit version of Larkspire Pro you must "
     "upgrade to the 32-bit version."},
    {33470,
     "The paste operation could not be performed because it would exceed one or more of the following "
     "limits.\n\nThe total number of objects in a form cannot exceed 100.\nThe number of Edit Text fields is "
     "limited to 25.\nThe number of Checkbox items is limited to 25.\n\nPlease remove other items or select "
     "fewer items to paste."},
    {33474,
     "The name you choose is already used by another form.\nDo you want to replace the existing form?"},
    {33477, "ShowAnyAbout"},
    {33478,
     "Larkspire Form Editor|Draws the forms of your messages.|Qt|Windows, menus and pictures are drawn by "
     "Qt, which may be used under the GNU Lesser General Public License, version 3.|"},
    {33479, "2.0"},
    {33480,
     "The Larkspire Pro client only displays Personal-Reply forms. If you save this form as a Shared-Reply "
     "form it will not be displayed by the Larkspire Pro client.\nDo you want to save this form as a "
     "Shared-Reply form anyway?"},
    {33495, "What is on the Clipboard can't be used in a form."},
    {33496, "The form could not be printed. Please check the printer, or choose another one."},
    {33497, "Save changes to "},
    {33498, "Draws the forms of your messages"},
};

inline std::string LoadString(EditorText text) { return LoadString(static_cast<uint32_t>(text)); }
inline QString EditorString(EditorText text) { return DisplayText(LoadString(text)); }

}  // namespace lark
