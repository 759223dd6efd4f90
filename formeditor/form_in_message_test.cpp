/*
 * Follows one form from the editor's document through its file into a message and back out, to
 * show that the editor and the relay agree on the format.
 */
#include <gtest/gtest.h>

#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/message_test_support.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/inbound/form_lookup.h"
#include "formeditor/form_test_support.h"

namespace lark {
namespace {

// The relay composes the mail that comes in with a form that was made in the editor.
TEST(FormInMessage, ShowsTheMailInItsFields) {
  OffscreenApplication();
  const TemporaryHome home;
  CLKFormsDoc form;
  FillWithEveryKind(form, home);
  // The first line names a header and the last one the mail's text; the relay puts the values in
  // their place, while the middle line stays.
  form.GetBodyField()->SetText("X-Mood\r\nCaf\xE9\r\nbody");
  ASSERT_TRUE(form.DoSave(home.Path("Standard.scf")));

  const std::optional<LKForm> stored = OpenFormFile(Str255(home.Path()), "Standard.scf", 1);
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->Items().size(), form.GetObjects().size());

  MessageFile message;
  MessageEnvelope envelope;
  envelope.subject = Str255("Hello");
  const HeaderValueTable values{{"x-mood", "fine"}};
  ByteStreamOnMemory body("Hi there");
  WriteLKRemote writer(message.File());
  EXPECT_FALSE(
      writer.WriteForm({.form = *stored, .envelope = envelope, .body = &body, .headerValues = &values}));
  writer.Finish();

  ReadLKRemote reader = message.Reader();
  EXPECT_EQ(reader.FormItemCount(), 3);
  EXPECT_EQ(reader.ReadForm().Block(), stored->Block());
  EXPECT_EQ(reader.OpenNthItem(1)->ReadToEnd(), "Hello");
  // Line ends have become single carriage returns, and 0xE9 has become 0x8E, the same letter in
  // Mac Roman.
  EXPECT_EQ(reader.OpenNthItem(3)->ReadToEnd(), "fine\rCaf\x8E\rHi there\r");
}

}  // namespace
}  // namespace lark
