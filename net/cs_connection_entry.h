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
  // What users call the type. Types without a name of their own leave the one before.
  const ZNString& TypeName() const { return typeName_; }

  CsConnectionData& Data() { return data_; }
  const CsConnectionData& Data() const { return data_; }

 private:
  lark::ConnectionType type_ = lark::ConnectionType::kNotSet;
  ZNString typeName_;
  CsConnectionData data_;
};

}  // namespace lark
