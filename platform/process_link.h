#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "platform/owned_descriptor.h"
#include "platform/thread_queue.h"

namespace lark {

// Carries messages between the processes of one user. A thread of its own takes in what comes and hands it to
// the queues, so a sender never has to wait for a receiver that is busy.
class ProcessLink {
 public:
  static ProcessLink& Get();

  // Makes this process reachable at a socket, before it has its first window. With an empty path, no longer.
  void Listen(const std::string& path);

  // `path` is the socket of the window's process. False when nobody listens there. A message with `answer` is
  // sent, others are posted; the answer is 0 when the receiver dies before it gives one.
  bool Pass(const std::string& path, const Message& message, const AnswerHandler& answer = {});

 private:
  class Connection;

  ProcessLink();
  void Run();
  void AcceptAll();
  void Serve(const std::shared_ptr<Connection>& connection, uint32_t epollEvents);
  void Drop(const std::shared_ptr<Connection>& connection);
  std::shared_ptr<Connection> Add(OwnedDescriptor descriptor);
  std::shared_ptr<Connection> ConnectionTo(const std::string& path);

  int epoll_;
  std::mutex mutex_;
  OwnedDescriptor listener_;
  std::string listeningAt_;
  std::map<int, std::shared_ptr<Connection>> connections_;          // by descriptor
  std::map<std::string, std::shared_ptr<Connection>> connectedTo_;  // those that this process opened
};

}  // namespace lark
