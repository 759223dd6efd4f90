#pragma once

namespace lark {

class CsConnectionEntry;

// How a session says where it wants to connect.
class CsConnectionChooser {
 public:
  virtual ~CsConnectionChooser() = default;

  // Sets type and data of the entry. False when there is nothing to connect to, as here.
  virtual bool FillEntry(CsConnectionEntry&) { return false; }
};

}  // namespace lark
