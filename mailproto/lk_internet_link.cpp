#include "mailproto/lk_internet_link.h"

namespace lark {

LkInternetLink::LkInternetLink(CsConnectionEntry& entry, const CsWinPlatformData& platformData,
                               CsConnectionChooser& chooser, CxStateHandler& owner, ZnLogFile* logFile)
    : CsLink(entry, platformData, chooser, owner), coordinator_(logFile, owner), distributor_(coordinator_) {
  coordinator_.SetDistributor(distributor_);
  SetClient(&distributor_);
}

void LkInternetLink::NotifyState(StreamState state, const ZNString* text) {
  CsLink::NotifyState(state, text);
  if (state == StreamState::kOpen) Connect();
}

}  // namespace lark
