#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

namespace lark {

// The server's side of one connection, as a dialogue uses it. Every operation waits at most 30 seconds. When
// the client is gone, or says what the dialogue doesn't expect, the operation ends the dialogue.
class ServerTalk {
 public:
  // The next line, without its line end.
  std::string Line();
  // The next line must begin with this.
  void Expect(std::string_view beginning);
  // Everything up to and including `end`, such as "\r\n.\r\n".
  std::string Until(std::string_view end);
  // Exactly this many bytes.
  std::string Bytes(size_t count);

  void Say(std::string_view bytes);
  // In pieces of this size that arrive one after another.
  void SayInPieces(std::string_view bytes, size_t size);
  // Both: Expect, then Say.
  void Answer(std::string_view beginning, std::string_view reply);

  void Pause(std::chrono::milliseconds time);
  // Says nothing more, takes everything, and returns when the client has closed.
  void StaySilent();
  // Ends the dialogue and the connection; Reset in a way that loses what is still on the way.
  [[noreturn]] void Close();
  [[noreturn]] void Reset();

 private:
  friend class ScriptedServer;
  ServerTalk(class ScriptedServer& server, int socket) : server_(server), socket_(socket) {}

  void ReceiveMore();
  std::string Take(size_t count);

  ScriptedServer& server_;
  int socket_;
  std::string waiting_;
};

// A server on loopback that plays a dialogue, in a thread of its own and without the message layer:
//
//   ScriptedServer server([](ServerTalk& talk) {
//     talk.Say("+OK ready\r\n");
//     talk.Answer("USER ann", "+OK\r\n");
//     talk.Answer("PASS", "-ERR no\r\n");
//     talk.StaySilent();
//   });
//   ... connect to 127.0.0.1, server.Port() ...
//   EXPECT_EQ(server.Heard(), "USER ann\r\nPASS x\r\nQUIT\r\n");
//   EXPECT_EQ(server.Trouble(), "");
//
// The dialogue runs for every connection, one connection at a time; returning from it closes the connection.
class ScriptedServer {
 public:
  using Dialogue = std::function<void(ServerTalk& talk)>;

  explicit ScriptedServer(Dialogue dialogue);
  // Cuts a dialogue that still runs.
  ~ScriptedServer();
  ScriptedServer(const ScriptedServer&) = delete;
  ScriptedServer& operator=(const ScriptedServer&) = delete;

  uint16_t Port() const { return port_; }
  // All that clients have sent and the dialogue has read so far. Wait for the end first when the last words
  // matter: the server may still be reading them.
  std::string Heard() const;
  // Connections taken so far.
  int Connections() const { return connections_; }
  // What went otherwise than the dialogue expects; empty when nothing did.
  std::string Trouble() const;
  // Waits until this many dialogues have ended. False after 30 seconds.
  bool WaitForEnd(int dialogues = 1) const;

 private:
  friend class ServerTalk;

  void Run();
  // False when the server ends or the time is over.
  bool WaitFor(int socket, short events, std::chrono::milliseconds limit) const;
  bool IsStopping() const;
  void Hear(std::string_view bytes);
  void Complain(const std::string& trouble);

  Dialogue dialogue_;
  int listener_ = -1;
  int stop_ = -1;
  uint16_t port_ = 0;
  std::atomic<int> connections_ = 0;
  std::atomic<int> ended_ = 0;
  mutable std::mutex mutex_;
  std::string heard_;
  std::string trouble_;
  std::thread thread_;
};

}  // namespace lark
