#include "prefs/tagged_address.h"

#include "prefs/tagged_scalar.h"

namespace lark {

void TaggedAddress::ReadFrom(const TaggedValue& record) {
  addressType = static_cast<uint8_t>(ReadTaggedInt16(record.GetField("atyp"_tag)));
  address = TaggedValueToString(record.GetField("addr"_tag));
  encoding = ReadTaggedInt32(record.GetField("enco"_tag));
  itemId = record.HasField("itid"_tag) ? ReadTaggedInt32(record.GetField("itid"_tag)) : -1;
  phrase = TaggedValueToString(record.GetField("phrs"_tag));
  watt = ReadTaggedInt8(record.GetField("watt"_tag)) != 0;
  wnot = ReadTaggedInt8(record.GetField("wnot"_tag)) != 0;
}

}  // namespace lark
