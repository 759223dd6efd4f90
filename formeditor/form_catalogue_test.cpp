/*
 * Checks how forms are found by title in a folder, and how the header that holds the title is
 * written and read. A helper makes header bytes with the real header class; the lookup test puts
 * them into files of a temporary folder, the header tests look at the bytes themselves.
 */
#include "formeditor/form_catalogue.h"

#include <gtest/gtest.h>

#include <utility>

#include "formeditor/form_file_format.h"
#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

std::string HeaderWith(std::string_view title) {
  FrmHeader header;
  header.SetTitle(title);
  BigEndianWriter file;
  header.Write(file);
  return file.Record();
}

TEST(FormCatalogue, FindsFormsByTitle) {
  const TemporaryHome home;
  home.MakeFolder("Forms\\Folder.frm");
  home.Write("Forms\\a.frm", HeaderWith("Caf\xE9"));
  home.Write("Forms\\b.FRM", HeaderWith("Order"));
  home.Write("Forms\\c.frm", HeaderWith("ORDER"));
  // Ten bytes before the title field, the length 5, then the title: the file ends long before the
  // 44 bytes of a header.
  home.Write("Forms\\d.frm", "Lfrm......\x05Short");
  home.Write("Forms\\e.txt", HeaderWith("Text"));
  home.Write("Forms\\f.frm", HeaderWith("Ann\x92s"));
  for (const std::string& folder : {home.Path("Forms"), home.Path("Forms\\")}) {
    // These are a, b, c, d and f: a folder and another extension don't count, but .FRM does.
    EXPECT_EQ(ListFormFiles(folder).size(), 5u);
    EXPECT_EQ(FindFormFileByTitle(folder, "order"), "b.FRM");
    EXPECT_EQ(FindFormFileByTitle(folder, "caf\xE9"), "a.frm");
    EXPECT_EQ(FindFormFileByTitle(folder, "caf\xC9"), std::nullopt) << "accented letters count";
    EXPECT_EQ(FindFormFileByTitle(folder, "Short"), "d.frm");
    // The file holds a plain apostrophe, so this matches only if the wanted title is converted in
    // the same way; 0x96 would become a hyphen.
    EXPECT_EQ(FindFormFileByTitle(folder, "Ann\x92s"), "f.frm")
        << "though its file can't hold the apostrophe";
    EXPECT_EQ(FindFormFileByTitle(folder, "Ann\x96s"), std::nullopt)
        << "another character that it can't hold";
    EXPECT_FALSE(CheckFormTitleInFolder(folder, "Order"));
    EXPECT_TRUE(CheckFormTitleInFolder(folder, "Text"));
  }
  EXPECT_TRUE(DeleteFormByTitle(home.Path("Forms"), "order"));
  EXPECT_FALSE(FileExists(home.Path("Forms\\b.FRM")));
  // This form has the same title in capitals, but only the first match is deleted.
  EXPECT_TRUE(FileExists(home.Path("Forms\\c.frm")));
  for (const std::string& folder : {std::string(), home.Path("Missing")}) {
    EXPECT_TRUE(CheckFormTitleInFolder(folder, "Order"));
    EXPECT_FALSE(DeleteFormByTitle(folder, "Order"));
  }
}

TEST(FrmHeader, TellsTheKindOfForm) {
  FrmHeader header;
  // The order matters, since one header serves all cases: 3 and -1 are unknown and must leave the
  // "Lsnd" that 2 has set.
  const std::pair<int, std::string_view> cases[] = {
      {1, "Lrpl"}, {2, "Lsnd"}, {3, "Lsnd"}, {-1, "Lsnd"}, {0, "Lfrm"}};
  for (const auto& [kind, fileType] : cases) {
    SCOPED_TRACE(kind);
    header.SetFileType(static_cast<FormKind>(kind));
    BigEndianWriter file;
    header.Write(file);
    EXPECT_EQ(file.Record().substr(0, 4), fileType);
  }
}

TEST(FrmHeader, StoresTitlesInTheOemSet) {
  struct Case {
    const char* what;
    std::string title;
    std::string stored;
    std::string again;
  };
  const Case cases[] = {
      {"accents", "\xC4rger \xE9\xDF", "\x8Erger \x82\xE1", "\xC4rger \xE9\xDF"},
      {"quotes, dashes", "\x84\x93\x94 \x82\x8B\x91\x92\x9B \x96\x97", "\"\"\" ''''' --", "\"\"\" ''''' --"},
      {"without counterpart", "5 \x80", "5 ?", "5 ?"},
      {"too long", std::string(40, 'x'), std::string(32, 'x'), std::string(32, 'x')},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const std::string header = HeaderWith(c.title);
    EXPECT_EQ(header.size(), 44u);
    EXPECT_EQ(header[10], static_cast<char>(c.stored.size()));
    EXPECT_EQ(header.substr(11).c_str(), c.stored);
    BigEndianReader file(header);
    EXPECT_EQ(FrmHeader::Read(file).GetTitle(), c.again);
  }
  std::string damaged = HeaderWith("abc");
  // The field has 33 bytes after its length byte, so a length of 34 reaches past it.
  damaged[10] = 34;
  BigEndianReader file(damaged);
  EXPECT_EQ(FrmHeader::Read(file).GetTitle(), "");
}

}  // namespace
}  // namespace lark
