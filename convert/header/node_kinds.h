#pragma once

#include <cstdint>

namespace lark {

// What a node of a MailHeader is. Every child of the root is one header field, and its kind says which.
enum class HeaderNodeKind : int16_t {
  TextNode = -1,  // a leaf whose text is a value
  RootNode = 1,

  // Fields with an address list: AddressNode and GroupNode children.
  FromField = 2,
  SenderField = 3,
  ReplyToField = 4,
  ToField = 5,
  CcField = 6,
  BccField = 7,
  DispositionNotificationToField = 8,
  ResentFromField = 12,
  ResentSenderField = 13,
  ResentReplyToField = 14,
  ResentToField = 15,
  ResentCcField = 16,
  ResentBccField = 17,
  ApparentlyToField = 35,
  ReturnReceiptToField = 40,

  // Fields with a list of names: WordNode children.
  NewsgroupsField = 9,
  FollowupToField = 10,
  DistributionField = 11,

  // Fields with one TextNode child that holds the whole value.
  MessageIdField = 18,
  ReferencesField = 19,
  PathField = 20,
  SubjectField = 23,
  ControlField = 24,
  DispositionField = 36,
  XUnsendField = 39,

  // Fields with one DateTimeNode child.
  DateField = 21,
  ExpiresField = 22,
  XDelayDeliveryField = 38,

  // Fields whose value is the node's own text; the content fields have ParameterNode children.
  MimeVersionField = 31,
  ContentTypeField = 32,
  ContentTransferEncodingField = 34,
  ContentDispositionField = 37,

  ExtensionField = 25,  // any other field: its own text is the field's name, its TextNode child the value

  GroupNode = 26,      // its text is the group's name, its children are the members
  AddressNode = 27,    // three TextNode children: display name, local part, domain
  WordNode = 28,       // one name of a list
  DateTimeNode = 30,   // five TextNode children: day, month, year, time of day, zone
  ParameterNode = 33,  // its text is the parameter's name, its TextNode child the value
};

}  // namespace lark
