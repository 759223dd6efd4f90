#pragma once

#include <set>
#include <string>
#include <string_view>

namespace lark {

// A server deletes nothing when a session breaks off, whatever it was told before, and sends the same
// messages again with the next. This list, a file in the account's work folder, knows those that are here
// already:
//
//   const std::string digest = UnconfirmedMail::DigestOf(message.file.GetFullPath());
//   if (!unconfirmed.Recognise(digest)) { ... deliver it ... unconfirmed.Add(digest); }
//   ... delete it on the server, and at the end of the session: unconfirmed.Forget() ...
class UnconfirmedMail {
 public:
  explicit UnconfirmedMail(std::string path);

  // Empty when the file can't be read.
  static std::string DigestOf(std::string_view path);

  // Whether an earlier session has delivered this message. A mailbox may hold several that are alike: each of
  // them is recognised as often as it was delivered.
  bool Recognise(const std::string& digest);
  void Add(const std::string& digest);
  // Whether all that earlier sessions have delivered has come again.
  bool HasAllAgain() const { return earlier_.empty(); }

  // For when a session has deleted everything and the server has confirmed its end.
  void Forget();

 private:
  std::string path_;
  std::multiset<std::string> earlier_;
  size_t count_ = 0;  // of the digests in the file
};

}  // namespace lark
