/*
 * Numbers the captions and messages of the editor's windows and holds their English texts. Code
 * names a text by its enumerator; LoadString turns that into the number and fetches the string,
 * and EditorString goes one step further and makes a QString of it for Qt. An enumerator and its
 * entry in the table belong together, so a new text needs both.
 */
#pragma once

#include <QString>
#include <cstdint>

#include "platform/desktop/display_text.h"
#include "platform/resources.h"

namespace lark {

// Texts of the editor's windows; those of forms and their files are in form_texts.h.
enum class EditorText : uint32_t {
  // The values are written out and leave gaps, so a text can be added without renumbering the
  // others.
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
  // The limits 1 and 1638 stand in the text itself, so a change of the range has to be made there
  // as well.
  kSizeOutOfRange = 33457,
  kSizeNotANumber = 33458,
  kStandardBar = 33459,
  kFormTools = 33460,
  kStyles = 33461,
  kNoUserData = 33464,
  // The text names the limits, 100 objects, 25 edit fields and 25 checkboxes, and doesn't follow a
  // change in code.
  kPasteTooMuch = 33470,
  kNameIsUsed = 33474,
  kAboutExport = 33477,
  // Several parts in one string, each closed by a bar, so a bar can't be used within a part.
  kAboutCredits = 33478,
  kVersion = 33479,
  kSharedReplyForm = 33480,
  kCantPaste = 33495,
  kCantPrint = 33496,
  // Ends in a space, so that a name can be put straight after it.
  kSaveChanges = 33497,
  kPurpose = 33498,
};

// Being inline, the table is one object for the whole program, however many files include this
// header.
inline const StringTable kEditorTexts{
    {EditorText::kProgramTitle, "Larkspire Form Editor"},
    {EditorText::kCantEmbed,
     "Failed to create object.  Make sure the object is entered in the system registry."},
    {EditorText::kObjectProperties, "Object Properties"},
    {EditorText::kNothingSelected, "Nothing selected"},
    {EditorText::kSeveralSelected, "More than one item selected"},
    {EditorText::kStaticTextProperties, "Static Text Properties"},
    {EditorText::kEditTextProperties, "Edit Text Properties"},
    {EditorText::kCheckboxProperties, "Checkbox Properties"},
    {EditorText::kPictureProperties, "Picture Properties"},
    {EditorText::kLineProperties, "Line Properties"},
    {EditorText::kShapeProperties, "Shape Properties"},
    {EditorText::kSizeOutOfRange, "The font size must be between 1 and 1638."},
    {EditorText::kSizeNotANumber, "This is not a valid number."},
    {EditorText::kStandardBar, "Standard Toolbar"},
    {EditorText::kFormTools, "Form Tools"},
    {EditorText::kStyles, "Styles"},
    {EditorText::kNoUserData,
     "Cannot find any Larkspire Pro user data files.\nIf your data files are stored on a separate disk, "
     "please insert the disk and try again.\nIf you are using the 16-bit version of Larkspire Pro you must "
     "upgrade to the 32-bit version."},
    {EditorText::kPasteTooMuch,
     "The paste operation could not be performed because it would exceed one or more of the following "
     "limits.\n\nThe total number of objects in a form cannot exceed 100.\nThe number of Edit Text fields is "
     "limited to 25.\nThe number of Checkbox items is limited to 25.\n\nPlease remove other items or select "
     "fewer items to paste."},
    {EditorText::kNameIsUsed,
     "The name you choose is already used by another form.\nDo you want to replace the existing form?"},
    {EditorText::kAboutExport, "ShowAnyAbout"},
    {EditorText::kAboutCredits,
     "Larkspire Form Editor|Draws the forms of your messages.|Qt|Windows, menus and pictures are drawn by "
     "Qt, which may be used under the GNU Lesser General Public License, version 3.|"},
    {EditorText::kVersion, "2.0"},
    {EditorText::kSharedReplyForm,
     "The Larkspire Pro client only displays Personal-Reply forms. If you save this form as a Shared-Reply "
     "form it will not be displayed by the Larkspire Pro client.\nDo you want to save this form as a "
     "Shared-Reply form anyway?"},
    {EditorText::kCantPaste, "What is on the Clipboard can't be used in a form."},
    {EditorText::kCantPrint,
     "The form could not be printed. Please check the printer, or choose another one."},
    {EditorText::kSaveChanges, "Save changes to "},
    {EditorText::kPurpose, "Draws the forms of your messages"},
};

// A scoped enum doesn't turn into a number by itself. The cast also picks the overload for
// numbers, so this function doesn't call itself.
inline std::string LoadString(EditorText text) { return LoadString(static_cast<uint32_t>(text)); }
inline QString EditorString(EditorText text) { return DisplayText(LoadString(text)); }

}  // namespace lark
