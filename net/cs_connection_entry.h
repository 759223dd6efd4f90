#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/zn_string.h"

namespace lark {

// The settings of a connection, in the form that belongs to its type.
class CsConnectionData {
 public:
  // Copies the bytes. False, and the old data stay, when there are more than 65535.
  bool SetData(std::span<const uint8_t> bytes);
  bool HasData() const { return !bytes_.empty(); }
  std::span<const uint8_t> Bytes() const { return bytes_; }

 private:
  std::vector<uint8_t> bytes_;
};

enum class ConnectionType : uint8_t { kModem = 0, kTcpIp = 1, kNotSet = 4 };

// Which connection a session wants.
class CsConnectionEntry {
 public:
  lark::ConnectionType ConnectionType() const { return type_; }
  void SetConnectionType(lark::ConnectionType type);
  // What users call the type. A type that has no such name leaves the one before.
  const ZNString& TypeName() const { return typeName_; }

  CsConnectionData& Data() { return data_; }
  const CsConnectionData& Data() const { return data_; }

 private:
  lark::ConnectionType type_ = lark::ConnectionType::kNotSet;
  ZNString typeName_;
  CsConnectionData data_;
};

// How a session says where it wants to connect.
class CsConnectionChooser {
 public:
  virtual ~CsConnectionChooser() = default;

  // Sets type and data of the entry. False when there is nothing to connect to, as here.
  virtual bool FillEntry(CsConnectionEntry&) { return false; }
};

// Reads and writes the data of a TCP/IP connection: host name and port. What the data hold is there after
// construction; nothing is written before WriteData.
class CsWinSockDataParser {
 public:
  explicit CsWinSockDataParser(CsConnectionData& data);

  ZNString& HostName() { return hostName_; }
  uint16_t Port() const { return port_; }
  void SetPort(uint16_t port) { port_ = port; }

  // False when the data end early; what was read before stays.
  bool ParseData();
  // False, and the data stay as they were, when the texts are too long for them.
  bool WriteData();

 private:
  CsConnectionData& data_;
  ZNString prefixText_;  // nothing here sets it, but data that hold one keep it
  ZNString hostName_;
  uint16_t port_ = 0;
};

}  // namespace lark
