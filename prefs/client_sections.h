#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "prefs/section_fields.h"

namespace lark {

// Sections of the client's store that the relay completes with their defaults and reads for nothing else.
// Fields whose meaning only the client knows are named after their keys.

struct PagerAddress {
  bool adde = false;
  bool sndi = true;
  PString pstr;
  PString astr;

  static constexpr auto Fields() {
    using R = PagerAddress;
    return std::tuple{PrefField{"adde"_tag, &R::adde}, PrefField{"sndi"_tag, &R::sndi},
                      PrefField{"pstr"_tag, &R::pstr}, PrefField{"astr"_tag, &R::astr}};
  }
};

// "Pager & Fax"
struct PagerFaxPrefs {
  PagerAddress pager{false, true, {}, "@domain"};
  PagerAddress cellPhone{false, true, {}, "@domain"};
  PagerAddress fax;

  static constexpr auto Fields() {
    using R = PagerFaxPrefs;
    return std::tuple{PrefField{"pagr"_tag, &R::pager}, PrefField{"cell"_tag, &R::cellPhone},
                      PrefField{"fax "_tag, &R::fax}};
  }
};

struct SignatureRecord {
  int32_t id = 0;
  PString name;
  std::string text;
  bool irli = false;

  static constexpr auto Fields() {
    using R = SignatureRecord;
    return std::tuple{PrefField{"sigi"_tag, &R::id}, PrefField{"sgna"_tag, &R::name},
                      PrefField{"sig "_tag, &R::text}, PrefField{"irli"_tag, &R::irli}};
  }
};

// "Signatures"
struct SignaturesPrefs {
  std::vector<SignatureRecord> signatures;

  static constexpr auto Fields() { return std::tuple{PrefField{"sigs"_tag, &SignaturesPrefs::signatures}}; }
};

struct VCardRecord {
  int32_t id = 0;
  PString name;
  TaggedValue card;

  static constexpr auto Fields() {
    using R = VCardRecord;
    return std::tuple{PrefField{"vcid"_tag, &R::id}, PrefField{"vcna"_tag, &R::name},
                      PrefField{"vcda"_tag, &R::card}};
  }
};

// "Personal vCards"
struct VCardsPrefs {
  std::vector<VCardRecord> cards;

  static constexpr auto Fields() { return std::tuple{PrefField{"vcrd"_tag, &VCardsPrefs::cards}}; }
};

// "Display"
struct DisplayPrefs {
  static constexpr TagCode kMarkKey = "lvft"_tag;

  bool tten = true;
  uint8_t ttde = 2;
  PString lvft = "MS Sans Serif";
  int16_t lvsz = 8;
  PString mpft = "MS Sans Serif";
  int16_t mpsz = 8;
  bool hbtx = false;
  bool hbed = true;
  bool hbsp = false;
  uint8_t rlfs = 1;
  uint8_t ulfs = 2;
  uint8_t dlfs = 7;
  uint8_t llfs = 1;
  uint8_t rlfc = 1;
  uint8_t ulfc = 1;
  uint8_t dlfc = 1;
  uint8_t llfc = 1;
  bool ebin = false;
  bool ebut = false;

  static constexpr auto Fields() {
    using R = DisplayPrefs;
    return std::tuple{
        PrefField{"tten"_tag, &R::tten}, PrefField{"ttde"_tag, &R::ttde}, PrefField{"lvft"_tag, &R::lvft},
        PrefField{"lvsz"_tag, &R::lvsz}, PrefField{"mpft"_tag, &R::mpft}, PrefField{"mpsz"_tag, &R::mpsz},
        PrefField{"hbtx"_tag, &R::hbtx}, PrefField{"hbed"_tag, &R::hbed}, PrefField{"hbsp"_tag, &R::hbsp},
        PrefField{"rlfs"_tag, &R::rlfs}, PrefField{"ulfs"_tag, &R::ulfs}, PrefField{"dlfs"_tag, &R::dlfs},
        PrefField{"llfs"_tag, &R::llfs}, PrefField{"rlfc"_tag, &R::rlfc}, PrefField{"ulfc"_tag, &R::ulfc},
        PrefField{"dlfc"_tag, &R::dlfc}, PrefField{"llfc"_tag, &R::llfc}, PrefField{"ebin"_tag, &R::ebin},
        PrefField{"ebut"_tag, &R::ebut},
    };
  }
};

// "Reading"
struct ReadingPrefs {
  bool astq = true;
  uint8_t qfst = 3;
  bool actq = true;
  uint8_t qfco = 16;
  PString smfm = "*Plain Memo";
  PString smfo = "MS Sans Serif";
  int16_t smfs = 9;
  uint8_t sfst = 1;
  bool apvm = false;
  bool mrmp = true;
  int32_t mpmt = 3;

  static constexpr auto Fields() {
    using R = ReadingPrefs;
    return std::tuple{
        PrefField{"astq"_tag, &R::astq}, PrefField{"qfst"_tag, &R::qfst}, PrefField{"actq"_tag, &R::actq},
        PrefField{"qfco"_tag, &R::qfco}, PrefField{"smfm"_tag, &R::smfm}, PrefField{"smfo"_tag, &R::smfo},
        PrefField{"smfs"_tag, &R::smfs}, PrefField{"sfst"_tag, &R::sfst}, PrefField{"apvm"_tag, &R::apvm},
        PrefField{"mrmp"_tag, &R::mrmp}, PrefField{"mpmt"_tag, &R::mpmt},
    };
  }
};

// "Behavior"
struct BehaviorPrefs {
  bool fqon = false;
  uint8_t srtd = 0;
  bool cade = true;
  bool cafi = true;
  bool cafs = true;
  bool carp = true;
  uint8_t dfha = 3;
  uint8_t drha = 3;
  bool smwa = true;
  bool sfwa = true;
  bool scwa = true;

  static constexpr auto Fields() {
    using R = BehaviorPrefs;
    return std::tuple{
        PrefField{"fqon"_tag, &R::fqon}, PrefField{"srtd"_tag, &R::srtd}, PrefField{"cade"_tag, &R::cade},
        PrefField{"cafi"_tag, &R::cafi}, PrefField{"cafs"_tag, &R::cafs}, PrefField{"carp"_tag, &R::carp},
        PrefField{"dfha"_tag, &R::dfha}, PrefField{"drha"_tag, &R::drha}, PrefField{"smwa"_tag, &R::smwa},
        PrefField{"sfwa"_tag, &R::sfwa}, PrefField{"scwa"_tag, &R::scwa},
    };
  }
};

// "Composition"
struct CompositionPrefs {
  PString dfor = "*Plain Memo";
  PString dfon = "MS Sans Serif";
  int16_t dfsi = 9;
  uint8_t dfst = 1;
  bool qoms = true;
  uint8_t qipo = 0;
  bool qcwr = true;
  bool qcwf = false;
  bool qsre = true;
  bool qtis = true;
  int32_t dict = 0;

  static constexpr auto Fields() {
    using R = CompositionPrefs;
    return std::tuple{
        PrefField{"dfor"_tag, &R::dfor}, PrefField{"dfon"_tag, &R::dfon}, PrefField{"dfsi"_tag, &R::dfsi},
        PrefField{"dfst"_tag, &R::dfst}, PrefField{"qoms"_tag, &R::qoms}, PrefField{"qipo"_tag, &R::qipo},
        PrefField{"qcwr"_tag, &R::qcwr}, PrefField{"qcwf"_tag, &R::qcwf}, PrefField{"qsre"_tag, &R::qsre},
        PrefField{"qtis"_tag, &R::qtis}, PrefField{"dict"_tag, &R::dict},
    };
  }
};

// "Return Receipts"
struct ReturnReceiptPrefs {
  bool rrcp = false;
  uint8_t rrki = 2;
  uint8_t rrha = 1;
  bool ExRR = false;
  int16_t ExRD = 7;

  static constexpr auto Fields() {
    using R = ReturnReceiptPrefs;
    return std::tuple{PrefField{"rrcp"_tag, &R::rrcp}, PrefField{"rrki"_tag, &R::rrki},
                      PrefField{"rrha"_tag, &R::rrha}, PrefField{"ExRR"_tag, &R::ExRR},
                      PrefField{"ExRD"_tag, &R::ExRD}};
  }
  void Complete(const TaggedValue&) {
    if (ExRD == 0) ExRD = 7;
  }
};

// "Printing"
struct PrintingPrefs {
  bool spse = true;
  uint8_t dpft = 1;
  bool ogft = false;
  bool ogfi = false;
  bool ogfs = false;
  PString gpfo = "MS Sans Serif";
  int16_t gpsi = 10;
  uint8_t gpst = 1;
  bool lali = true;
  int16_t alli = 5;

  static constexpr auto Fields() {
    using R = PrintingPrefs;
    return std::tuple{
        PrefField{"spse"_tag, &R::spse}, PrefField{"dpft"_tag, &R::dpft}, PrefField{"ogft"_tag, &R::ogft},
        PrefField{"ogfi"_tag, &R::ogfi}, PrefField{"ogfs"_tag, &R::ogfs}, PrefField{"gpfo"_tag, &R::gpfo},
        PrefField{"gpsi"_tag, &R::gpsi}, PrefField{"gpst"_tag, &R::gpst}, PrefField{"lali"_tag, &R::lali},
        PrefField{"alli"_tag, &R::alli},
    };
  }
};

}  // namespace lark
