/*
 * Gives the ticker's tests a relay to talk to and mail folders to read. FakeRelay owns a message
 * window in its own thread; it answers the login question with answer_ and any other command by
 * writing the user's name into the shared block. Tests steer it through LogIn and the atomic
 * switches while that thread runs. TickerTest adds a temporary home and builds index files in it.
 */
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "convert/desktopmsg/directory_record.h"
#include "platform/files.h"
#include "platform/message_queue.h"
#include "prefs/data_folders.h"
#include "testing/temporary_home.h"
#include "ticker/lk_interface.h"

namespace lark {

// Stands in for the relay, in a thread of its own.
class FakeRelay {
 public:
  // Waits until the block and the window exist, so a test can't look for the relay too early. The
  // wait also keeps isThere alive while the thread uses it and makes window_ ready for the
  // destructor.
  FakeRelay() {
    std::promise<void> isThere;
    thread_ = std::thread([&] { Run(isThere); });
    isThere.get_future().wait();
  }
  // Closing destroys the window, which posts the quit message that ends Run's loop. A relay still
  // deaf inside a command never gets that far, so isDeaf_ must be false again by now.
  ~FakeRelay() {
    PostMessage(window_, kWmClose, 0, 0);
    thread_.join();
  }
  FakeRelay(const FakeRelay&) = delete;
  FakeRelay& operator=(const FakeRelay&) = delete;

  // Nobody, when the name is empty.
  void LogIn(std::string_view user) {
    const std::lock_guard lock(mutex_);
    user_ = user;
    answer_ = user.empty() ? kNobodyLoggedIn : kLoggedIn;
  }

  std::atomic<uint32_t> answer_ = kNobodyLoggedIn;  // to the question whether somebody is logged in
  std::atomic<bool> isDeaf_ = false;                // hangs
  std::atomic<bool> writesUser_ = true;
  std::atomic<bool> isDying_ = false;  // ends soon after the next command

 private:
  void Run(std::promise<void>& isThere) {
    SharedText block(kTickerUserBlock, kTickerBlockSize);
    window_ =
        CreateMessageWindow(kRelayWindow, kRelayWindow,
                            [&](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
                              if (message == kCommandMessage) return OnCommand(wParam, block);
                              if (message == kWmDestroy) PostQuitMessage(0);
                              // A dying relay takes 50 ms over each message that isn't a command,
                              // the close included, so its window outlives the answer for a
                              // moment.
                              if (isDying_) std::this_thread::sleep_for(std::chrono::milliseconds(50));
                              return DefWindowProc(window, message, wParam, lParam);
                            });
    isThere.set_value();
    Message message;
    while (GetMessage(message)) DispatchMessage(message);
  }

  uint32_t OnCommand(uint32_t command, SharedText& block) {
    while (isDeaf_) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    // Posted rather than handled here, so this command still gets its answer before the window
    // goes.
    if (isDying_) PostMessage(window_, kWmClose, 0, 0);
    if (command == static_cast<uint32_t>(RelayCommand::kIsLoggedIn)) return answer_;
    const std::lock_guard lock(mutex_);
    if (writesUser_) block.Write(user_);
    return 4;
  }

  std::mutex mutex_;
  std::string user_;
  WindowHandle window_ = kNoWindow;
  std::thread thread_;
};

struct IndexedMail {
  const char* subject;
  // The family name comes first in the index; the ticker shows this one as "Ann Lee".
  const char* sender = "Lee|Ann";
  uint16_t priority = 3;
  bool isRead = false;
};

// A relay, and mail folders of the users that it may work for.
class TickerTest : public testing::Test {
 protected:
  static std::string Index(const std::vector<IndexedMail>& mails) {
    // One record's worth of filler precedes the mails, so even an index without mails isn't an
    // empty file.
    std::string bytes(DirectoryRecord::kSize, 'h');
    for (const IndexedMail& mail : mails) {
      DirectoryRecord record;
      record.SetState(DirectoryRecord::kInUse);
      record.SetSubject(mail.subject);
      record.SetCorrespondent(mail.sender);
      record.SetPriority(mail.priority);
      record.Set(DirectoryRecord::kRead, mail.isRead);
      bytes += record.Bytes();
    }
    return bytes;
  }

  // `folder` is such as "ann\\LKMail\\Inbox".
  static std::string IndexPath(const std::string& folder) {
    return GetDataPath() + "\\" + folder + "\\DFile";
  }
  static void WriteIndex(const std::string& folder, const std::string& bytes) {
    CreateMissingFolders(GetDataPath() + "\\" + folder);
    // A failed ASSERT leaves just this helper; the calling test goes on.
    ASSERT_EQ(WriteWholeFile(IndexPath(folder), bytes), FileError::kNone);
  }

  // Members are destroyed in reverse order, so the relay's thread has ended before the home goes.
  TemporaryHome home_;
  FakeRelay relay_;
};

}  // namespace lark
