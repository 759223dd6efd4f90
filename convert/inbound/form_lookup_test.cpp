/*
 * Checks how a form is found, from the choice of the file to the form that a mail gets. The tests
 * write small form files into a temporary folder and compare the block, or the text of an edit
 * field, that comes back. The built-in form is checked by itself and as the answer for a folder
 * that holds no form.
 */
#include "convert/inbound/form_lookup.h"

#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "convert/desktopmsg/message_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Pads the type to 48 bytes, where OpenFormFile expects the block to begin. The filler isn't zero,
// so a block read from too early would show it.
std::string FormFile(std::string_view type, std::string_view block) {
  std::string file(type);
  file.resize(48, 'h');
  return file.append(block);
}

TEST(OpenFormFile, ChoosesTheFileByCharset) {
  const TemporaryHome home;
  const Str255 folder(home.Path("Install"));
  home.Write("Install\\STANDARD.SCF", FormFile("Lfrm", "western"));
  home.Write("Install\\Standard.Jpn", FormFile("Lfrm", "japanese"));
  home.Write("Install\\a.Jpn", FormFile("Lfrm", "a"));
  struct Case {
    std::string_view name;
    uint8_t charset;
    std::string_view block;
  };
  // Charsets 25 and 29 lead to the ".Jpn" file, while 26 stays with the given name. That the
  // western file is found under "STANDARD.SCF" shows that case doesn't matter.
  const Case cases[] = {
      {kStandardForm, 2, "western"},
      {kStandardForm, 26, "western"},
      {kStandardForm, 25, "japanese"},
      {kStandardForm, 29, "japanese"},
      {"a.b.c", 25, "a"},
      {"Standard", 25, "japanese"},
  };
  for (const Case& c : cases) {
    const auto form = OpenFormFile(folder, c.name, c.charset);
    ASSERT_TRUE(form) << c.name << " for " << int{c.charset};
    EXPECT_EQ(form->Block(), c.block) << c.name << " for " << int{c.charset};
  }
  EXPECT_FALSE(OpenFormFile(folder, "missing.scf", 2));
}

TEST(OpenFormFile, TakesStandardFormsAlone) {
  const TemporaryHome home;
  const Str255 folder(home.Path("Install"));
  auto open = [&](std::string_view file) {
    home.Write("Install\\Standard.scf", file);
    return OpenFormFile(folder, kStandardForm, 2);
  };
  // The type alone decides: a file that ends inside its header still counts as a form, with an
  // empty block.
  EXPECT_EQ(open("Lfrm and some more")->Block(), "");
  // A block is cut at 32767 bytes.
  EXPECT_EQ(open(FormFile("Lfrm", std::string(40000, 'f')))->Block(), std::string(32767, 'f'));
  EXPECT_FALSE(open(FormFile("Lrpl", "x")));
  EXPECT_FALSE(open("Lfr"));
  // The path must fit 255 characters: 243 for the folder, 1 for the backslash and 12 for
  // "Standard.scf" make 256. One character less fits, and the file is merely not found.
  EXPECT_THROW(OpenFormFile(Str255(std::string(243, 'f')), kStandardForm, 2), vello_failure);
  EXPECT_FALSE(OpenFormFile(Str255(std::string(242, 'f')), kStandardForm, 2));
}

TEST(BuiltInForm, HasASubjectAndABody) {
  const LKForm& form = BuiltInForm();
  ASSERT_EQ(form.Items().size(), 2u);
  EXPECT_EQ(form.CountItems(FormItem::kEditText), 2);
  EXPECT_FALSE(form.Items()[0].hasScrollBar);
  EXPECT_TRUE(form.Items()[1].hasScrollBar);
  EXPECT_LT(form.Items()[0].bottom, form.Items()[1].top);
  // 8 bytes of bounds, 2 for the count and 22 for each of two items.
  EXPECT_EQ(form.Block().size(), 54u);
}

TEST(FormForMail, IsThatOfEachFolderAndLanguage) {
  const TemporaryHome home;
  home.Write("Install\\Standard.scf", FormFile("Lfrm", SmallForm("caf\xE9")));
  home.Write("Install\\Standard.Jpn", FormFile("Lfrm", SmallForm("\x89\xEF\x8E\xD0")));
  const auto shownText = [&](std::string_view folder, uint8_t charset) {
    return FormForMail(Str255(home.Path(folder)), charset).FindItem(2, FormItem::kEditText)->text;
  };
  // Each call differs from the one before in folder or charset, so a remembered form that was
  // matched by only one of them would give a wrong text here. The second turn asks again after the
  // entry has been replaced.
  for (int turn = 0; turn < 2; ++turn) {
    EXPECT_EQ(shownText("Install", 2), "caf\x8E") << "Macintosh text";
    EXPECT_EQ(shownText("Install", 25), "\x89\xEF\x8E\xD0") << "Shift-JIS";
    // The folder has no form, and the edit fields of the built-in one have no text.
    EXPECT_EQ(shownText("Elsewhere", 25), "");
  }
}

}  // namespace
}  // namespace lark
