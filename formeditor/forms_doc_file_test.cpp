/*
 * Saves forms through CLKFormsDoc and compares the files byte for byte, or opens them as a second
 * form. The fixture's Save writes under a fresh name and returns the bytes; its Open goes the
 * other way and gives null when the document refuses them. Saving an opened form again must yield
 * the same bytes, which is how several tests check that nothing was lost or reordered. Message
 * boxes are scripted, so a test names the box it expects before the call that shows it.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "convert/full_disk_test_support.h"
#include "formeditor/base_ole_obj.h"
#include "formeditor/form_test_support.h"
#include "platform/files.h"
#include "platform/message_box_test_support.h"

namespace lark {
namespace {

using std::string_literals::operator""s;

class FormFileTest : public testing::Test {
 protected:
  // The file of the form, saved under another name each time.
  std::string Save(CLKFormsDoc& form) {
    const std::string name = std::to_string(++saved_) + ".frm";
    EXPECT_TRUE(form.DoSave(home_.Path(name)));
    return home_.Read(name);
  }

  std::unique_ptr<CLKFormsDoc> Open(std::string_view contents) {
    auto form = std::make_unique<CLKFormsDoc>();
    if (!form->OnOpenDocument(home_.Write("opened.frm", contents))) return nullptr;
    return form;
  }

  QApplication& application_ = OffscreenApplication();
  TemporaryHome home_;
  ScriptedBoxes boxes_;

 private:
  int saved_ = 0;
};

// Top and bottom are stored with 94 added: the field's top 20 becomes 0x72 (114) and its bottom 50
// becomes 0x90 (144), while left 10 and right 210 stay as they are. The body length 0x26 is 38,
// the number of bytes behind it: 8 + 2 + 10 + 8 + 10.
TEST_F(FormFileTest, WritesTheFormatByteForByte) {
  CLKFormsDoc form;
  Add<CEditText>(form, {10, 20, 200, 30}).SetText("Subject");
  form.SetPlaceChooser(
      [&](const FormPlace&) { return FormPlace{.title = "abc", .path = home_.Path("abc.frm")}; });
  ASSERT_TRUE(form.DoSave(""));
  // The s suffix keeps the zero bytes inside the literals. The title has a literal of its own
  // because its letters are hex digits and would otherwise be read as part of the \x03 before
  // them.
  EXPECT_EQ(home_.Read("abc.frm"),
            "LfrmMLTM\0\xDC\x03"s
            "abc" +
                std::string(30, '\0') +
                "\0\0\0\x26"s                      // body length
                "\0\0\0\0\0\x90\0\xD2"s            // top, left, bottom + 94, right
                "\0\x01"s                          // records
                "\0\x72\0\x0A\0\x90\0\xD2\0\x05"s  // place and type
                "\0\0\0\x15\0\x0D\0\0"s            // alignment, face, size, style
                "\0\0\x07Subject"s);
}

TEST_F(FormFileTest, KeepsEveryKindOfElementByteForByte) {
  CLKFormsDoc form;
  FillWithEveryKind(form, home_);
  const std::string first = Save(form);
  EXPECT_FALSE(form.IsModified());

  const std::unique_ptr<CLKFormsDoc> again = Open(first);
  ASSERT_TRUE(again);
  EXPECT_FALSE(again->IsModified());
  EXPECT_EQ(again->GetObjects().size(), form.GetObjects().size());
  EXPECT_EQ(Save(*again), first);
  ASSERT_TRUE(again->GetBodyField());
  EXPECT_EQ(again->GetBodyField()->GetText(), "First line\r\nsecond line");
  EXPECT_EQ(again->GetBodyField(), again->GetObjects().back().get());
}

// The list runs from back to front. The subject has to come back at index 1, over the rectangle at
// 0; further back it would no longer be the topmost element at its place.
TEST_F(FormFileTest, ShowsTheSubjectInFrontOfTheFrameAroundIt) {
  CLKFormsDoc form;
  Add<CRectangleShape>(form, {0, 0, 400, 400});
  Add<CEditText>(form, {10, 10, 200, 30}).SetText("Subject");
  Add<CEditText>(form, {10, 50, 200, 30}).SetText("Other");
  const std::string file = Save(form);
  const std::unique_ptr<CLKFormsDoc> again = Open(file);
  ASSERT_TRUE(again);
  EXPECT_EQ(again->GetSubjectField()->GetText(), "Subject");
  EXPECT_EQ(again->GetSubjectField(), again->GetObjects()[1].get());
  EXPECT_EQ(Save(*again), file);
}

TEST_F(FormFileTest, ShowsWhatLiesOnSubjectAndBody) {
  CLKFormsDoc form;
  Add<CRectangleShape>(form, {0, 0, 400, 400});
  Add<CEditText>(form, {10, 10, 300, 30});
  Add<CEditText>(form, {10, 60, 300, 200}).SetScrollBar(true, true);
  Add<CCheckbox>(form, {200, 15, 80, 18});
  Add<CStaticText>(form, {20, 70, 80, 20});
  // Tiles are 32 wide, so a picture 40 wide takes two, at 265 and 297. The second ends at 329,
  // past the body's right edge at 310, although the picture itself ends at 305. The point (300,
  // 80) below lies in that second tile.
  Add<CPicture>(form, {265, 70, 0, 0}).LoadBitmap(WritePicture(home_, {40, 25}));
  Add<CRectangleShape>(form, {320, 0, 20, 20});
  const std::string file = Save(form);
  const std::unique_ptr<CLKFormsDoc> again = Open(file);
  ASSERT_TRUE(again);
  EXPECT_EQ(again->ObjectAt({100, 20}, {}), again->GetSubjectField());
  EXPECT_EQ(again->ObjectAt({210, 20}, {})->GetTypeCode(), ObjectType::kCheckbox);
  EXPECT_EQ(again->ObjectAt({200, 100}, {}), again->GetBodyField());
  EXPECT_EQ(again->ObjectAt({30, 80}, {})->GetTypeCode(), ObjectType::kStaticText);
  EXPECT_EQ(again->ObjectAt({300, 80}, {})->GetTypeCode(), ObjectType::kPicture) << "its tile is larger";
  EXPECT_EQ(Save(*again), file);
}

TEST_F(FormFileTest, KeepsAllTilesOfALargePicture) {
  CLKFormsDoc form;
  Add<CEditText>(form, {0, 0, 100, 20});
  // 320 x 320 makes 10 x 10 tiles, each an element of its own: 101 with the edit field.
  Add<CPicture>(form, {0, 30, 0, 0}).LoadBitmap(WritePicture(home_, {320, 320}));
  const std::string first = Save(form);
  const std::unique_ptr<CLKFormsDoc> again = Open(first);
  ASSERT_TRUE(again);
  EXPECT_EQ(again->GetObjects().size(), 101u);
  EXPECT_EQ(Save(*again), first);
  EXPECT_TRUE(again->AddObject(std::make_unique<CLineShape>(*again, QRect()))) << "tiles leave room for it";
}

TEST_F(FormFileTest, StoresAnEmbeddedPictureAsWhatItShows) {
  CLKFormsDoc form;
  Add<CEditText>(form, {0, 0, 100, 20});
  QImage red(40, 10, QImage::Format_ARGB32);
  red.fill(qRgb(200, 0, 0));
  form.AddObject(std::make_unique<CBaseOleObj>(form, QPoint(50, 60), red));
  const std::unique_ptr<CLKFormsDoc> again = Open(Save(form));
  ASSERT_TRUE(again);
  ASSERT_EQ(again->GetObjects().size(), 3u);
  // The second tile starts at 50 + 32 = 82 and holds the last 8 of the 40 columns. Its pixel (7,
  // 9) is the lower right corner of the picture, where dark red has become black; column 8 lies
  // beyond the picture and is white.
  EXPECT_EQ(again->GetObjects()[1]->GetBounds(), QRect(82, 60, 32, 32));
  const auto& tile = dynamic_cast<const CPicture&>(*again->GetObjects()[1]);
  EXPECT_EQ(tile.GetImage().pixelColor(7, 9), Qt::black);
  EXPECT_EQ(tile.GetImage().pixelColor(8, 9), Qt::white);
}

TEST_F(FormFileTest, OpensADamagedFileWholeOrNotAtAll) {
  CLKFormsDoc form;
  FillWithEveryKind(form, home_);
  // The text of the last element has an even length, so that the file ends in one byte of padding.
  // The loop's only good case depends on it.
  form.GetBodyField()->SetText("even");
  const std::string whole = Save(form);
  const std::string path = home_.Write("cut.frm", whole);
  // The length is compared before it is counted down, so the body sees size - 1 down to 0 and no
  // wrapped value. Since the lengths only shrink, one file can be cut further each time.
  for (size_t length = whole.size(); length-- > 0;) {
    SCOPED_TRACE(length);
    const bool lacksOnlyPadding = length + 1 == whole.size();
    if (!lacksOnlyPadding) boxes_.Expect("An error occurred opening the form.", kAnswerOk);
    File file;
    ASSERT_EQ(file.Open(path, FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting),
              FileError::kNone);
    ASSERT_EQ(file.SetSize(length), FileError::kNone);
    // It was opened without sharing, so it has to be closed before the form reads it.
    file.Close();
    CLKFormsDoc cut;
    ASSERT_EQ(cut.OnOpenDocument(path), lacksOnlyPadding);
    if (lacksOnlyPadding) {
      EXPECT_EQ(Save(cut), whole);
    }
  }
  boxes_.Expect("An error occurred opening the form.", kAnswerOk);
  EXPECT_FALSE(CLKFormsDoc().OnOpenDocument(home_.Path("missing.frm")));
}

TEST_F(FormFileTest, ReadsWhatOtherProgramsWrite) {
  // The first eight bytes, the two after them and the zero body length differ from what a save
  // writes. Four of the cases open all the same, so reading mustn't depend on these values.
  const std::string header = "????????\x12\x34"s + std::string(38, '\0') + "\0\0\0\0\0\0\0\0"s;
  const std::string place = "\0\x5E\0\0\0\x86\0\x64"s;  // 100 x 40
  struct Case {
    const char* what;
    std::string records;
    bool opens;
    size_t objects;
  };
  // The count 0x8000 is -32768 as a signed number and is taken as no records. The third case has
  // two records but gives one element. In the fourth the type is 0x0105, whose low byte is the 5
  // of an edit field.
  const Case cases[] = {
      {"no records", "\0\0"s, true, 0},
      {"negative count", "\x80\0"s, true, 0},
      {"type of two bytes", "\0\x02"s + place + "\0\x04??"s + place + "\0\x07\0\x02\0\0"s, true, 1},
      {"high byte of the type", "\0\x01"s + place + "\x01\x05\0\0\0\x15\0\x0D\0\0\0\0\0\0"s, true, 1},
      {"unknown type", "\0\x01"s + place + "\0\x08\0\0"s, false, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    if (!c.opens) boxes_.Expect("An error occurred opening the form.", kAnswerOk);
    const std::unique_ptr<CLKFormsDoc> form = Open(header + c.records);
    ASSERT_EQ(form != nullptr, c.opens);
    if (form) {
      EXPECT_EQ(form->GetObjects().size(), c.objects);
    }
  }
}

TEST_F(FormFileTest, LeavesTheOldFileWhenASaveFails) {
  CLKFormsDoc form;
  FillWithEveryKind(form, home_);
  const std::string path = home_.Write("order.frm", "old");
  boxes_.Expect("The disk may be full", kAnswerOk);
  {
    const FullDisk disk(100);
    EXPECT_FALSE(form.DoSave(path));
  }
  boxes_.Expect("The disk may be full", kAnswerOk);
  EXPECT_FALSE(form.DoSave(home_.Path("no folder\\order.frm")));

  std::filesystem::permissions(HostPath(path), std::filesystem::perms::owner_read);
  boxes_.Expect("you may not be allowed to write", kAnswerOk);
  EXPECT_FALSE(form.DoSave(path)) << "somebody protected it";

  // 16 x 16 tiles: more than a message can carry.
  Add<CPicture>(form, {0, 0, 0, 0}).LoadBitmap(WritePicture(home_, {500, 500}));
  // The file is still protected here, yet the box is about the pictures: their size has to be
  // checked before the file is touched.
  boxes_.Expect("pictures are too large", kAnswerOk);
  EXPECT_FALSE(form.DoSave(path));

  EXPECT_EQ(home_.Read("order.frm"), "old");
  EXPECT_TRUE(form.IsModified());
  EXPECT_EQ(form.GetPathName(), "");
}

TEST_F(FormFileTest, ReplacesAnotherFormOnceItsSuccessorIsThere) {
  CLKFormsDoc form;
  const std::string other = home_.Write("Other.frm", "other");
  FormPlace place{.title = "Order",
                  .access = FormAccess::kPersonal,
                  .owner = 2,
                  .path = home_.Path("none\\Order.frm"),
                  .replacedPath = other};
  FormPlace proposal;
  // The chooser refers to the local place, so changing that below changes the next answer.
  form.SetPlaceChooser([&](const FormPlace& offered) {
    proposal = offered;
    return std::optional(place);
  });
  boxes_.Expect("A form must contain at least one edit text field", kAnswerOk);
  EXPECT_FALSE(form.DoSave(""));
  Add<CEditText>(form, {0, 0, 100, 20});

  // The folder "none" doesn't exist, so writing fails after the place was chosen. Until the new
  // file is there, the replaced form has to stay.
  boxes_.Expect("The disk may be full", kAnswerOk);
  EXPECT_FALSE(form.DoSave(""));
  EXPECT_TRUE(FileExists(other));
  EXPECT_EQ(form.GetTitle(), "");

  place.path = home_.Path("Order.frm");
  EXPECT_TRUE(form.DoSave(""));
  EXPECT_FALSE(FileExists(other));
  EXPECT_EQ(form.GetPathName(), place.path);

  // This is the file of place.path with its letters in another case. If the two passed for
  // different files, the save would delete the form it has just written.
  place.replacedPath = home_.Path("ORDER.FRM");
  EXPECT_TRUE(form.DoSave(""));
  EXPECT_EQ(proposal.title, "Order");
  EXPECT_EQ(proposal.owner, 2);
  EXPECT_TRUE(FileExists(place.path)) << "the form replaced itself";

  form.SetPlaceChooser([](const FormPlace&) { return std::nullopt; });
  EXPECT_FALSE(form.DoSave(""));
  EXPECT_TRUE(form.DoSave(form.GetPathName())) << "without a question";
}

}  // namespace
}  // namespace lark
