/*
 * Plays mail sessions against a scripted server and compares the commands that it received with a
 * string such as "UIDL LIST RETR 2 QUIT ". A test sets up the server's mails, the identifiers that
 * the inbox knows and the request files, then calls Run. The work folder outlives a run, so a
 * second Run shows what the first has left for it, while Dialogue tells about the latest one.
 */
#include "mailproto/pop3_mail_list_handler.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>

#include "mailproto/pop3_session_test_support.h"
#include "platform/message_box_test_support.h"
#include "platform/paths.h"

namespace lark {
namespace {

class ListStep : public Pop3Session {
 protected:
  ListStep() {
    data_.optionFlags = LkBackgndData::kLeaveOnServer | LkBackgndData::kTrackIdentifiers;
    // Lies between the 3 bytes of "a\r\n" and the 7 of "large\r\n", so message 3 alone is over the
    // limit. Its identifier differs from that of message 2 just in case.
    data_.sizeLimit = 5;
    mails_ = {{"A", "a\r\n"}, {"b", "b\r\n"}, {"B", "large\r\n"}, {"C", "c\r\n"}};
  }

  void Ask(std::string_view file, const std::vector<std::string>& ids) {
    std::ostringstream records;
    for (const std::string& id : ids) WriteDownloadItem(records, LkDownloadItem(ZNString(id)));
    home_.Write(data_.workFolder + std::string(file), records.str());
  }

  std::string Read(std::string_view file) { return home_.Read(data_.workFolder + std::string(file)); }
  bool Exists(std::string_view file) { return FileExists(data_.workFolder + std::string(file)); }
};

TEST_F(ListStep, OffersWhatTheInboxDoesntKnow) {
  inbox_->known = {{"A", "B"}};
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 2 RETR 4 QUIT ");
  EXPECT_EQ(inbox_->uids, (std::vector<std::string>{"b", "C"}));
  EXPECT_EQ(status_.posts, "3,0,0 10,0,0 8,1,2 8,2,2 5,0,0 ");
}

TEST_F(ListStep, KnowsLongIdentifiersAgain) {
  // Both identifiers are two characters too long to be stored, and differ only behind the limit.
  // Simply cut off they would be the same, and knowing one would hide the other.
  const std::string longest(kLongestStoredUid, 'u');
  mails_ = {{longest + "-1", "a\r\n"}, {longest + "-2", "b\r\n"}};
  EXPECT_TRUE(Run());
  const std::vector<std::string> uids = inbox_->uids;
  inbox_->known = {{uids.at(0)}};
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 2 QUIT ");
  inbox_->known = {{uids.at(1)}};
  Ask("TODELETE.DAT", {uids.at(0)});
  Ask("DOWNLOAD.DAT", {uids.at(1)});
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST DELE 1 UIDL LIST RETR 2 QUIT ");
}

TEST_F(ListStep, KeepsTheListBefore) {
  home_.Write(data_.workFolder + "UIDPREV.DAT", "older");
  home_.Write(data_.workFolder + "UIDLIST.DAT", "");
  EXPECT_TRUE(Run());
  EXPECT_EQ(Read("UIDPREV.DAT"), "older") << "an empty list is none";
  const std::string list = Read("UIDLIST.DAT");
  EXPECT_EQ(list, "1 A\r\n2 b\r\n3 B\r\n4 C\r\n.\r\n");
  // With one mail fewer the new list differs from the old one, so the last check can tell which of
  // them was kept.
  mails_.pop_back();
  EXPECT_TRUE(Run());
  EXPECT_EQ(Read("UIDPREV.DAT"), list);
}

TEST_F(ListStep, LosesOnlyTheLineThatIsBad) {
  // Messages 3 and 4 have sizes but no identifiers here. The account tracks identifiers, so they
  // aren't offered either.
  EXPECT_TRUE(
      Run({{"UIDL", [](ServerTalk& talk) { talk.Say("+OK\r\n1 A\r\nbad\r\n2 b\r\n9 X\r\n.\r\n"); }}}));
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 RETR 2 QUIT ") << "a message without a size isn't there";
}

TEST_F(ListStep, ReadsSizesHoweverTheServerSetsThem) {
  // The limit is 5: message 2 with exactly 5 bytes is still fetched whole, message 3 with 6 gets
  // TOP. Message 4 has no size and is left out.
  EXPECT_TRUE(
      Run({{"LIST", [](ServerTalk& talk) { talk.Say("+OK\r\n1  3\r\n 2 5 bytes\r\n3 6\r\n.\r\n"); }}}));
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 RETR 2 TOP 3 0 QUIT ");
}

TEST_F(ListStep, FetchesWhatTheUserAskedForFirstAndWhole) {
  struct Case {
    const char* what;
    std::vector<std::string> requests;
    Pop3Mode mode;
    std::string dialogue;
  };
  const Case cases[] = {
      {"large", {"B"}, Pop3Mode::kCheck, "UIDL LIST RETR 3 RETR 4 QUIT "},
      {"some have gone",
       {"gone", "b", "lost", "B"},
       Pop3Mode::kCheck,
       "UIDL LIST RETR 2 RETR 3 RETR 4 QUIT "},
      {"the inbox doesn't know it", {"C"}, Pop3Mode::kCheck, "UIDL LIST RETR 4 QUIT "},
      {"no new mail", {"B", "b"}, Pop3Mode::kRequestedOnly, "UIDL LIST RETR 3 RETR 2 QUIT "},
      {"nothing", {}, Pop3Mode::kRequestedOnly, "UIDL LIST QUIT "},
  };
  inbox_->known = {{"A", "b", "B"}};
  // Stands for the list of an earlier session. A run for requests only writes TEMPLIST.DAT and
  // must leave this one as it is; a normal check replaces it.
  const std::string list = "1 x\r\n.\r\n";
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    home_.Write(data_.workFolder + "UIDLIST.DAT", list);
    Ask("DOWNLOAD.DAT", c.requests);
    EXPECT_TRUE(Run({}, c.mode));
    EXPECT_EQ(Dialogue(), c.dialogue);
    EXPECT_EQ(Read("UIDLIST.DAT") == list, c.mode == Pop3Mode::kRequestedOnly);
    EXPECT_FALSE(Exists("DOWNLOAD.DA_"));
  }
}

TEST_F(ListStep, CountsRequestsAndNewMail) {
  inbox_->known = {{"A", "b", "B"}};
  Ask("DOWNLOAD.DAT", {"B"});
  EXPECT_TRUE(Run());
  EXPECT_EQ(status_.posts, "3,0,0 10,0,0 8,1,2 8,2,2 5,0,0 ");
}

TEST_F(ListStep, ResumesRequestsThatWereInterrupted) {
  inbox_->known = {{"A", "b", "B", "C"}};
  Ask("DOWNLOAD.DAT", {"A", "b", "C"});
  // A was dealt with before the break and isn't asked for again. Message 2 is now marked in
  // LATER.DAT, so the second run fetches 4 before it.
  EXPECT_FALSE(Run({{"RETR 2", [](ServerTalk& talk) { talk.Close(); }}}));
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 4 RETR 2 QUIT ") << "it may break the connection again";
}

TEST_F(ListStep, TellsThatARequestedMessageIsRefused) {
  Ask("DOWNLOAD.DAT", {"b"});
  EXPECT_FALSE(Run({{"RETR", Refuse}}, Pop3Mode::kRequestedOnly));
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kRetrieveRefused);
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 2 QUIT ");
}

TEST_F(ListStep, DeletesWhatTheUserDeletedThenFetchesNewMail) {
  inbox_->known = {{"A", "b", "B"}};
  Ask("TODELETE.DAT", {"gone", "b", "A"});
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST DELE 2 DELE 1 UIDL LIST RETR 4 QUIT ");
  EXPECT_FALSE(Exists("TODELETE.DAT") || Exists("TODELETE.DA_"));

  data_.optionFlags = 0;
  Ask("TODELETE.DAT", {"b"});
  // The second pass sets up no new request. It sends DELE 2 again because EndSession has saved the
  // refused identifier.
  for (int i = 0; i < 2; i++) {
    EXPECT_TRUE(Run({{"DELE 2", Refuse}}));
    EXPECT_EQ(Dialogue(), "UIDL LIST DELE 2 UIDL LIST RETR 1 DELE 1 RETR 3 DELE 3 RETR 4 DELE 4 QUIT ")
        << "what the server refuses to delete doesn't come again";
  }
}

TEST_F(ListStep, FetchesTheWholeOfPartialMailOnceNothingLimitsIt) {
  data_.optionFlags = LkBackgndData::kTrackIdentifiers;
  inbox_->remembers = true;
  isMailDeleted_ = true;
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 DELE 1 RETR 2 DELE 2 TOP 3 0 RETR 4 DELE 4 QUIT ");
  // Just B is left on the server, now as message 1. Without tracking the inbox isn't consulted, so
  // the part that it lists doesn't keep the whole away.
  data_.optionFlags = 0;
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 DELE 1 QUIT ");
  EXPECT_EQ(inbox_->texts.back(), "large\r\n.\r\n");
  EXPECT_EQ(inbox_->uids.back(), "B") << "so that it can replace the part";
}

TEST_F(ListStep, FetchesNoDeadMailAgainThatStaysOnTheServer) {
  ScriptedBoxes boxes;
  for (size_t i = 0; i < mails_.size(); i++) boxes.Expect("view the message as text", kAnswerNo);
  inbox_->result = DeliveryResult::kKeptAsText;
  Run();
  // The mark of A goes with its message. A record with a one-letter identifier takes 7 bytes, so
  // the three others make 21.
  mails_.erase(mails_.begin());
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST QUIT ");
  EXPECT_EQ(Read("DEADMAIL.DAT").size(), 21u) << "three are still there";
}

TEST_F(ListStep, DoesWithoutIdentifiersWhereItCan) {
  // A list that is out of date, with A and C changed over. Looking up the deletion of A in it
  // would give DELE 4, which is C on this server.
  home_.Write(data_.workFolder + "UIDLIST.DAT", "1 C\r\n4 A\r\n.\r\n");
  Ask("TODELETE.DAT", {"A"});
  data_.optionFlags = 0;
  EXPECT_TRUE(Run({{"UIDL", Refuse}}));
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 DELE 1 RETR 2 DELE 2 RETR 3 DELE 3 RETR 4 DELE 4 QUIT ");
  EXPECT_FALSE(Exists("UIDLIST.DAT")) << "it tells nothing any more";

  // Message 1 has a size but no identifier, and is still offered: four texts from the first run
  // and four from this one make 8.
  const auto forgetOne = [](ServerTalk& talk) { talk.Say("+OK\r\n2 b\r\n3 B\r\n4 C\r\n.\r\n"); };
  EXPECT_TRUE(Run({{"UIDL", forgetOne}}));
  EXPECT_EQ(inbox_->texts.size(), 8u);
}

TEST_F(ListStep, ForgetsDeletionsThatAServerDidWithoutAnAnswer) {
  Ask("TODELETE.DAT", {"A", "b"});
  EXPECT_TRUE(Run({{"QUIT", [](ServerTalk& talk) { talk.Close(); }}}));
  EXPECT_TRUE(Exists("TODELETE.DAT"));
  // Now the server has deleted A after all, though its answer never came. A drops out as no longer
  // listed, and b stays because its DELE is refused.
  mails_.erase(mails_.begin());
  EXPECT_TRUE(Run({{"DELE", Refuse}}));
  EXPECT_EQ(Read("TODELETE.DAT").size(), 7u) << "b alone";
  mails_.erase(mails_.begin());
  EXPECT_TRUE(Run());
  EXPECT_FALSE(Exists("TODELETE.DAT"));
}

TEST_F(ListStep, KeepsDeletionsThatASessionDidNotGetTo) {
  Ask("TODELETE.DAT", {"A", "b"});
  // An inbox that can't be read fails the step before the first DELE, so both deletions have to be
  // there for the last run.
  inbox_->known.reset();
  EXPECT_FALSE(Run()) << "nobody can tell what is new";
  inbox_->known.emplace();
  home_.MakeFolder("work\\TODELETE.DA_");
  EXPECT_FALSE(Run()) << "the notes can't be read";
  std::filesystem::remove(HostPath(data_.workFolder + "TODELETE.DA_"));
  EXPECT_TRUE(Run());
  EXPECT_TRUE(Dialogue().starts_with("UIDL LIST DELE 1 DELE 2 UIDL LIST ")) << Dialogue();
}

TEST_F(ListStep, EndsAListingWithoutEnd) {
  for (const char* command : {"UIDL", "LIST"}) {
    SCOPED_TRACE(command);
    EXPECT_FALSE(Run({{command, [](ServerTalk& talk) {
                         const std::string lines(1 << 20, '1');
                         talk.Say("+OK\r\n");
                         for (;;) talk.Say(lines);  // until the client has gone
                       }}}));
    EXPECT_EQ(outcome_.errorCode, Pop3Result::kFileFailed);
    // The handler's destructor removes the listing that broke off, and its phase decides which of
    // the two files that is.
    EXPECT_FALSE(Exists(std::string_view(command) == "UIDL" ? "UIDLIST.DAT" : "POPLIST.DAT"));
  }
}

}  // namespace
}  // namespace lark
