#include "prefs/section_fields.h"

#include <gtest/gtest.h>

#include "platform/settings.h"
#include "prefs/account_sections.h"
#include "prefs/client_sections.h"
#include "prefs/mapping_sections.h"
#include "prefs/system_sections.h"
#include "prefs/tagged_scalar.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using namespace std::string_literals;

template <PrefRecord Record>
Record ReadBack(const TaggedValue& tagged) {
  Record record;
  FromTagged(record, tagged);
  return record;
}

class SectionFields : public testing::Test {
  TemporaryHome home_;  // where the password key is looked for
};

template <class Record>
class EverySection : public SectionFields {};

using Sections =
    testing::Types<ClientSystemPrefs, RelaySystemPrefs, AccountsPrefs, ClientSendReceivePrefs,
                   RelaySendReceivePrefs, PagerFaxPrefs, SignaturesPrefs, VCardsPrefs, DisplayPrefs,
                   ReadingPrefs, BehaviorPrefs, CompositionPrefs, ReturnReceiptPrefs, PrintingPrefs,
                   MailerEncodingsPrefs, XMailerMappingsPrefs, FormFontMappingsPrefs>;
TYPED_TEST_SUITE(EverySection, Sections);

TYPED_TEST(EverySection, ReadsWhatItWrote) {
  const TaggedValue stored = ToTagged(TypeParam());
  EXPECT_GT(stored.Count(), 0u);
  EXPECT_EQ(ToTagged(ReadBack<TypeParam>(stored)).Data(), stored.Data());
}

TEST_F(SectionFields, StoresDefaultsByteForByte) {
  EXPECT_EQ(ToTagged(RelaySendReceivePrefs()).Data(),
            "\xA9\x00\x00\x02recoddlmdsli"
            "\x2C\x00\x00\x01"
            "bool\x00"
            "\x30\x00\x00\x04long\x00\x00\x04\x00"s);
  EXPECT_EQ(ToTagged(RelaySystemPrefs()).SerializedSize(), 217u);
  EXPECT_EQ(ToTagged(ReturnReceiptPrefs()).SerializedSize(), 80u);

  const TaggedValue client = ToTagged(ClientSystemPrefs());
  EXPECT_EQ(client.Count(), 7u);
  EXPECT_FALSE(client.HasField("ensm"_tag));
  const std::string_view block = client.GetField("sprf"_tag).ScalarData();
  EXPECT_EQ(block.substr(0, 20), "\x32\0\0\0\x32\0\0\0\xEE\x02\0\0\x26\x02\0\0\0\x01\0\x03"s);
  EXPECT_EQ(block.substr(86), "\x7D\0\x7D\0\x64\0\xD2\0\x7D\0\x19\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"s);
}

TEST_F(SectionFields, ScramblesPasswordsForTheClient) {
  PString text = "secret";
  ScramblePassword(text);
  EXPECT_EQ(text, "\x38\x1D\x54\x51\x15\x26");
  ScramblePassword(text);
  EXPECT_EQ(text, "secret");

  PString longer(std::string(17, 'a'));
  ScramblePassword(longer);
  EXPECT_EQ(longer.View().substr(15), longer.View().substr(0, 2));

  PString keyCharacter = "K";
  ScramblePassword(keyCharacter);
  EXPECT_EQ(keyCharacter, "\0"s);

  WriteRegistryText(RegistryRoot::kUsers, ".DEFAULT\\Software\\Zenoby\\Larkspire", "PasswordKey", "a");
  PString other = "abc";
  ScramblePassword(other);
  EXPECT_EQ(other, "\0\x03\x02"s);
}

TEST_F(SectionFields, AccountsSurviveTheStoreWithTheirPasswordsScrambled) {
  AccountsPrefs accounts;
  accounts.masterPassword = "master";
  accounts.mainAccount.popPassword = "secret";
  accounts.mainAccount.person.lastName = "Lee";
  accounts.mainAccount.aliases.resize(1);
  accounts.mainAccount.subMailboxes.resize(2);
  accounts.mainAccount.subMailboxes[1].id = "F1";
  accounts.otherAccounts.resize(2);
  accounts.otherAccounts[1].smtpPort = 587;

  const TaggedValue stored = ToTagged(accounts);
  EXPECT_EQ(stored.Data().find("secret"), std::string_view::npos);
  EXPECT_EQ(stored.Data().find("master"), std::string_view::npos);
  const auto read = ReadBack<AccountsPrefs>(stored);
  EXPECT_EQ(read.masterPassword, "master");
  EXPECT_EQ(read.mainAccount.popPassword, "secret");
  EXPECT_EQ(read.mainAccount.person.lastName, "Lee");
  EXPECT_EQ(read.mainAccount.subMailboxes.at(1).id, "F1");
  EXPECT_EQ(read.otherAccounts.at(1).smtpPort, 587);
}

TEST_F(SectionFields, MissingAccountFieldsHaveTheirRules) {
  AccountsPrefs accounts;
  accounts.mainAccount.popPassword = "secret";
  accounts.otherAccounts.resize(2);
  TaggedValue stored = ToTagged(accounts);
  stored.GetField("mPas"_tag) = EmptyTaggedValue;
  stored.GetField("oacc"_tag).GetItem(0).GetField("sprt"_tag) = MakeTaggedInteger(int16_t{26}, "shor"_tag);
  stored.GetField("oacc"_tag).GetItem(0).GetField("pprt"_tag) = EmptyTaggedValue;
  stored.GetField("oacc"_tag).GetItem(1).GetField("sprt"_tag) = EmptyTaggedValue;
  stored.GetField("oacc"_tag).GetItem(1).GetField("inCA"_tag) = EmptyTaggedValue;
  TaggedValue main = stored.GetField("macc"_tag);
  main.GetField("ExIM"_tag) = MakeTaggedInteger(true, "bool"_tag);
  main.GetField("ExRM"_tag) = MakeTaggedInteger(false, "bool"_tag);
  main.GetField("ExIT"_tag) = MakeTaggedInteger(int16_t{0}, "shor"_tag);

  const auto read = ReadBack<AccountsPrefs>(stored);
  EXPECT_EQ(read.masterPassword, "secret");
  EXPECT_EQ(read.otherAccounts.at(0).popPort, 110);
  EXPECT_EQ(read.otherAccounts.at(1).smtpPort, 26) << "the port of the account before it";
  EXPECT_TRUE(read.otherAccounts.at(1).checkWithAll);
  EXPECT_FALSE(read.mainAccount.ExIM);
  EXPECT_EQ(read.mainAccount.ExIT, 30);
  EXPECT_TRUE(read.mainAccount.ExRM);
}

TEST_F(SectionFields, SectionsWithoutTheirMarkGiveDefaults) {
  RelaySystemPrefs system;
  system.workOnline = false;
  TaggedValue stored = ToTagged(system);
  EXPECT_FALSE(ReadBack<RelaySystemPrefs>(stored).workOnline);
  stored.GetField("rsnd"_tag) = EmptyTaggedValue;
  EXPECT_TRUE(ReadBack<RelaySystemPrefs>(stored).workOnline);

  DisplayPrefs display;
  display.ttde = 9;
  stored = ToTagged(display);
  stored.GetField("lvft"_tag) = EmptyTaggedValue;
  EXPECT_EQ(ReadBack<DisplayPrefs>(stored).ttde, 2);
}

TEST_F(SectionFields, OddValuesAreTakenWithCare) {
  TaggedValue client = ToTagged(ClientSystemPrefs());
  client.GetField("bprf"_tag) = TaggedValue::MakeScalar(std::string(111, 'x'), "????"_tag);
  EXPECT_EQ(ReadBack<ClientSystemPrefs>(client).bprf, ClientBlock{});

  TaggedValue encodings = TaggedValue::MakeRecord();
  encodings.GetField("foen"_tag) = MakeTaggedInteger(int32_t{258}, "long"_tag);
  encodings.GetField("wra_"_tag) = TaggedValue::MakeScalar("", "true"_tag);
  EncodingSettings settings;
  ReadEncodingSettings(settings, encodings);
  EXPECT_EQ(settings.foen, 2);
  EXPECT_TRUE(settings.wrap);
  EXPECT_EQ(settings.teen, 2);

  TaggedValue fonts = ToTagged(FormFontMappingsPrefs());
  TaggedValue arial = TaggedValue::MakeList();
  arial.AppendItem(MakeTaggedInteger(int32_t{3}, "long"_tag));
  arial.AppendItem(StringToTaggedText("Arial"));
  fonts.GetField("pffm"_tag).AppendItem(arial);
  EXPECT_EQ(ReadBack<FormFontMappingsPrefs>(fonts).pffm.at(3), "Times New Roman");

  TaggedValue receive = ToTagged(RelaySendReceivePrefs());
  receive.GetField("ddlm"_tag) = StringToTaggedText("yes");
  EXPECT_THROW(ReadBack<RelaySendReceivePrefs>(receive), data_coercion_fail);
}

TEST(RelaySendReceivePrefs, ASizeLimitNeverOverflows) {
  RelaySendReceivePrefs prefs;
  EXPECT_EQ(prefs.SizeLimitBytes(), 1024 * 1024);
  prefs.sizeLimitKilobytes = INT32_MAX;
  EXPECT_EQ(prefs.SizeLimitBytes(), 2097151 * 1024);
  prefs.sizeLimitKilobytes = -5;
  EXPECT_EQ(prefs.SizeLimitBytes(), 0);
}

}  // namespace
}  // namespace lark
