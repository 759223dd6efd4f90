#pragma once

#include <cstdint>
#include <utility>

#include "foundation/zn_string.h"
#include "net/cs_connection_chooser.h"

namespace lark {

// Leads a mail session to the server of its account.
class MailConnectionChooser : public CsConnectionChooser {
 public:
  MailConnectionChooser(ZNString host, uint16_t port) : host_(std::move(host)), port_(port) {}

  bool FillEntry(CsConnectionEntry& entry) override;

 private:
  ZNString host_;
  uint16_t port_;
};

}  // namespace lark
