#pragma once

#include <cstdint>
#include <vector>

#include "prefs/section_fields.h"

namespace lark {

// A person as whom mail is sent: the owner of an account, or an alias.
struct PersonalRecord {
  int32_t id = 0;
  PString firstName;
  PString lastName;
  PString email;
  uint8_t signatureChoice = 0;
  int32_t signatureId = 0;
  uint8_t vCardChoice = 0;
  int32_t vCardId = 0;

  static constexpr auto Fields() {
    using R = PersonalRecord;
    return std::tuple{
        PrefField{"peid"_tag, &R::id},
        PrefField{"firs"_tag, &R::firstName},
        PrefField{"last"_tag, &R::lastName},
        PrefField{"emai"_tag, &R::email},
        PrefField{"sigh"_tag, &R::signatureChoice},
        PrefField{"psid"_tag, &R::signatureId},
        PrefField{"vcrh"_tag, &R::vCardChoice},
        PrefField{"pvci"_tag, &R::vCardId},
    };
  }
};

// A folder on the server that the user may have subscribed to.
struct SubMailboxRecord {
  PString id;
  PString name;
  bool subscribed = false;
  bool checkWithAll = false;
  bool bxsc = true;

  static constexpr auto Fields() {
    using R = SubMailboxRecord;
    return std::tuple{
        PrefField{"bxid"_tag, &R::id},         PrefField{"bxna"_tag, &R::name},
        PrefField{"bsub"_tag, &R::subscribed}, PrefField{"bxch"_tag, &R::checkWithAll},
        PrefField{"bxsc"_tag, &R::bxsc},
    };
  }
};

struct AccountRecord {
  int32_t id = 0;
  bool lk2s = false;
  bool checkWithAll = true;
  PString name;
  PersonalRecord person;
  std::vector<PersonalRecord> aliases;
  PString smtpHost;
  int16_t smtpPort = 25;
  PString popAccount;
  PString popHost;
  int16_t popPort = 110;
  PString popPassword;
  bool secure = true;
  bool leaveOnServer = false;
  bool periodicCheck = true;
  int16_t checkMinutes = 15;
  // Which mail the client deletes after how many days.
  bool ExIM = false;
  int16_t ExIT = 30;
  bool ExRM = true;
  bool ExSM = false;
  int16_t ExSD = 30;
  std::vector<SubMailboxRecord> subMailboxes;

  static constexpr auto Fields() {
    using R = AccountRecord;
    return std::tuple{
        PrefField{"acci"_tag, &R::id},
        PrefField{"lk2s"_tag, &R::lk2s},
        PrefField{"inCA"_tag, &R::checkWithAll},
        PrefField{"accn"_tag, &R::name},
        PrefField{"mper"_tag, &R::person},
        PrefField{"alia"_tag, &R::aliases},
        PrefField{"shos"_tag, &R::smtpHost},
        PrefField{"sprt"_tag, &R::smtpPort},
        PrefField{"paid"_tag, &R::popAccount},
        PrefField{"phos"_tag, &R::popHost},
        PrefField{"pprt"_tag, &R::popPort},
        PrefField{"lmos"_tag, &R::leaveOnServer},
        PrefField{"cmpe"_tag, &R::periodicCheck},
        PrefField{"cmin"_tag, &R::checkMinutes},
        PrefField{"secp"_tag, &R::secure},
        PrefField{"smbx"_tag, &R::subMailboxes},
        PrefField{"ppwd"_tag, &R::popPassword, FieldUse::kScrambled},
        PrefField{"ExIM"_tag, &R::ExIM},
        PrefField{"ExIT"_tag, &R::ExIT},
        PrefField{"ExRM"_tag, &R::ExRM},
        PrefField{"ExSM"_tag, &R::ExSM},
        PrefField{"ExSD"_tag, &R::ExSD},
    };
  }
  void Complete(const TaggedValue& tagged);
};

// "Accounts" of the relay's store.
struct AccountsPrefs {
  PString masterPassword;
  AccountRecord mainAccount;
  std::vector<AccountRecord> otherAccounts;

  static constexpr auto Fields() {
    using R = AccountsPrefs;
    return std::tuple{
        PrefField{"macc"_tag, &R::mainAccount},
        PrefField{"oacc"_tag, &R::otherAccounts},
        PrefField{"mPas"_tag, &R::masterPassword, FieldUse::kScrambled},
    };
  }
  void Complete(const TaggedValue& tagged);
};

}  // namespace lark
