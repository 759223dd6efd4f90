#pragma once

#include <array>
#include <cstdint>

#include "prefs/section_fields.h"

namespace lark {

// Places and sizes of a client window, as 112 raw bytes of the client's own little-endian layout.
using ClientBlock = std::array<uint8_t, 112>;
ClientBlock DefaultBprf();
ClientBlock DefaultSprf();

// "System" of the client's store. Only the client knows what its fields mean; here they are named after their
// keys, as in all sections that the relay merely completes for it.
struct ClientSystemPrefs {
  bool cnOl = false;
  PString hurl = "http://www.larkspire.example/help";
  bool etoq = false;
  bool sooq = true;
  bool encm = false;
  bool ensm = false;
  ClientBlock bprf = DefaultBprf();
  ClientBlock sprf = DefaultSprf();

  static constexpr auto Fields() {
    using R = ClientSystemPrefs;
    return std::tuple{
        PrefField{"cnOl"_tag, &R::cnOl}, PrefField{"hurl"_tag, &R::hurl},
        PrefField{"etoq"_tag, &R::etoq}, PrefField{"sooq"_tag, &R::sooq},
        PrefField{"encm"_tag, &R::encm}, PrefField{"ensm"_tag, &R::ensm, FieldUse::kReadOnly},
        PrefField{"bprf"_tag, &R::bprf}, PrefField{"sprf"_tag, &R::sprf},
    };
  }
};

// "System" of the relay's store: how the relay connects, and how it tells of new mail.
struct RelaySystemPrefs {
  static constexpr TagCode kMarkKey = "rsnd"_tag;

  bool workOnline = true;
  uint8_t connectionType = 0;
  PString dialUpEntry;
  bool hangUpWhenDone = false;
  uint8_t coms = 0;
  bool qslc = false;
  // What sounds for new mail, urgent mail and receipts: a choice, and the file of a custom sound.
  uint8_t newMailSound = 0;
  PString newMailSoundFile;
  uint8_t urgentSound = 0;
  PString urgentSoundFile;
  uint8_t receiptSound = 0;
  PString receiptSoundFile;
  bool repeatNotification = true;
  int32_t repeatMinutes = 15;
  bool flashIcon = true;

  static constexpr auto Fields() {
    using R = RelaySystemPrefs;
    return std::tuple{
        PrefField{"wonl"_tag, &R::workOnline},
        PrefField{"ctyp"_tag, &R::connectionType},
        PrefField{"cscr"_tag, &R::dialUpEntry},
        PrefField{"diwd"_tag, &R::hangUpWhenDone},
        PrefField{"coms"_tag, &R::coms},
        PrefField{"qslc"_tag, &R::qslc},
        PrefField{"nsnd"_tag, &R::newMailSound},
        PrefField{"ncus"_tag, &R::newMailSoundFile},
        PrefField{"psnd"_tag, &R::urgentSound},
        PrefField{"pcus"_tag, &R::urgentSoundFile},
        PrefField{"rsnd"_tag, &R::receiptSound},
        PrefField{"rcus"_tag, &R::receiptSoundFile},
        PrefField{"repn"_tag, &R::repeatNotification},
        PrefField{"repi"_tag, &R::repeatMinutes},
        PrefField{"flai"_tag, &R::flashIcon},
    };
  }
};

// "Send & Receive" of the client's store.
struct ClientSendReceivePrefs {
  bool seni = true;
  bool bcts = false;
  bool bcto = false;
  PString oadd;

  static constexpr auto Fields() {
    using R = ClientSendReceivePrefs;
    return std::tuple{PrefField{"seni"_tag, &R::seni}, PrefField{"bcts"_tag, &R::bcts},
                      PrefField{"bcto"_tag, &R::bcto}, PrefField{"oadd"_tag, &R::oadd}};
  }
};

// "Send & Receive" of the relay's store.
struct RelaySendReceivePrefs {
  bool skipLargeMessages = false;
  int32_t sizeLimitKilobytes = 1024;

  // The limit in the form that sessions work with; damaged settings can't make it overflow or negative.
  int32_t SizeLimitBytes() const;

  static constexpr auto Fields() {
    using R = RelaySendReceivePrefs;
    return std::tuple{PrefField{"ddlm"_tag, &R::skipLargeMessages},
                      PrefField{"dsli"_tag, &R::sizeLimitKilobytes}};
  }
};

}  // namespace lark
