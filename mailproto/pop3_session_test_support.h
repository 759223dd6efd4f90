#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "foundation/lk_timer.h"
#include "foundation/message_pump.h"
#include "mailproto/pop3_handler.h"
#include "mailproto/session_test_support.h"
#include "testing/scripted_server.h"
#include "testing/temporary_home.h"

namespace lark {

// What a scripted server does when a command comes that begins with the key.
using Surprises = std::map<std::string, std::function<void(ServerTalk&)>>;

struct Mail {
  std::string uid;
  std::string text;  // with CR LF at its end
};

// The mail that "RETR 2" or "DELE 2" is about.
inline size_t MailIndex(const std::string& line) {
  return static_cast<size_t>(std::stoi(line.substr(5))) - 1;
}

// What a well-behaved server answers to a command line.
inline std::string Pop3Reply(const std::vector<Mail>& mails, const std::vector<bool>& isDeleted,
                             const std::string& line) {
  const std::string command = line.substr(0, 4);
  std::string reply = "+OK\r\n";
  if (command == "RETR") return reply + mails.at(MailIndex(line)).text + ".\r\n";
  if (command == "TOP ") return reply + "Subject: top\r\n\r\n.\r\n";
  if (command != "UIDL" && command != "LIST") return reply;
  for (size_t i = 0; i < mails.size(); i++) {
    const std::string value = command == "UIDL" ? mails[i].uid : std::to_string(mails[i].text.size());
    if (!isDeleted[i]) reply += std::to_string(i + 1) + " " + value + "\r\n";
  }
  return reply + ".\r\n";
}

// A well-behaved server with some mail, but for its surprises. "" as key is the greeting. Where there is a
// mailbox, it loses the deleted mail at QUIT.
inline ScriptedServer::Dialogue Pop3Server(std::vector<Mail> mails, std::string greeting, Surprises surprises,
                                           std::vector<Mail>* mailbox = nullptr) {
  return [=](ServerTalk& talk) {
    if (surprises.contains("")) return surprises.at("")(talk);
    talk.Say(greeting);
    std::vector<bool> isDeleted(mails.size());
    for (std::string line; line != "QUIT";) {
      line = talk.Line();
      const auto surprise = std::find_if(surprises.begin(), surprises.end(),
                                         [&](const auto& each) { return line.starts_with(each.first); });
      if (surprise != surprises.end()) {
        surprise->second(talk);
        continue;
      }
      if (line.starts_with("DELE")) isDeleted.at(MailIndex(line)) = true;
      if (line == "QUIT" && mailbox) {
        std::erase_if(*mailbox, [&, i = size_t{0}](const Mail&) mutable { return isDeleted[i++]; });
      }
      talk.Say(Pop3Reply(mails, isDeleted, line));
    }
  };
}

inline void Refuse(ServerTalk& talk) { talk.Say("-ERR no\r\n"); }

class Pop3Session : public testing::Test {
 protected:
  Pop3Session() {
    data_.popServer = "ann@127.0.0.1";
    data_.password = "secret";
    data_.workFolder = home_.MakeFolder("work");
    data_.inboxFolder = home_.MakeFolder("inbox");
    data_.inboxIndex = "DFile";
    inbox_ = std::make_unique<InboxStandIn>(data_.workFolder);
  }

  // Runs a session against a server with these surprises. It must leave nothing open.
  bool Run(Surprises surprises = {}, Pop3Mode mode = Pop3Mode::kCheck) {
    const size_t openFiles = CountOpenFiles();
    std::vector<Mail>* mailbox = isMailDeleted_ ? &mails_ : nullptr;
    const bool isGood = RunWith(Pop3Server(mails_, greeting_, std::move(surprises), mailbox), mode);
    EXPECT_EQ(CountOpenFiles(), openFiles);
    return isGood;
  }

  bool RunWith(ScriptedServer::Dialogue dialogue, Pop3Mode mode) {
    ScriptedServer server(std::move(dialogue));
    data_.popPort = server.Port();
    bool isGood = false;
    {
      Pop3Handler session(data_, *inbox_, platformData_, status_, selector_, &log_);
      session_ = &session;
      isGood = session.RunSession(mode);
      outcome_ = session.Outcome();
    }
    server.WaitForEnd();
    PumpMessages();
    heard_ = server.Heard();
    return isGood;
  }

  // What came behind the login, with blanks for line ends.
  std::string Dialogue() {
    std::string lines = heard_.substr(heard_.find("secret\r\n") + 8);
    for (size_t at; (at = lines.find("\r\n")) != lines.npos;) lines.replace(at, 2, " ");
    return lines;
  }

  std::vector<std::string> WorkFiles() {
    const auto files = FindFiles(data_.workFolder + "*.QIM");
    std::vector<std::string> names;
    for (const FileInfo& file : *files) names.push_back(file.name);
    return names;
  }

  TemporaryHome home_;
  LkTimer timer_{TimerKind::kProgram};
  ZnLogFile log_;
  LkBackgndData data_;
  CsWinPlatformData platformData_;
  RecordingStatus status_;
  std::unique_ptr<InboxStandIn> inbox_;
  ZNString selector_;
  std::string greeting_ = "+OK ready\r\n";
  std::vector<Mail> mails_ = {{"A", "Subject: 1\r\n\r\nhello\r\n"},
                              {"B", "Subject: 2\r\n\r\n..\r\nb\nc\r\n"}};

  bool isMailDeleted_ = false;      // else the server has all mail again for the next session
  Pop3Handler* session_ = nullptr;  // the one that runs
  Pop3Outcome outcome_;
  std::string heard_;
};

}  // namespace lark
