#include "relay/app_main.h"

#include "platform/message_box.h"
#include "platform/named_objects.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "prefs/login_texts.h"
#include "relay/lk_backgrnd.h"
#include "relay/relay_texts.h"

namespace lark {
namespace {

// The programs lie in one folder and find each other by this setting. Where no setup program has recorded it,
// the relay does at its first start.
void RecordInstallPath() {
  const char* key = kLoginLarkspireKey.Text();
  const char* value = kLoginInstallPathValue.Text();
  if (!ReadRegistryText(RegistryRoot::kUsers, key, value).value_or("").empty()) return;
  WriteRegistryText(RegistryRoot::kUsers, key, value, GetProgramFolder());
}

}  // namespace

int AppMain() {
  const auto instance = NamedMutex::Create("RUVOD20_ODOVI", true);
  if (instance && instance->Existed()) {
    MessageBox(kNoWindow, LoadString(RelayText::kAlreadyRunning), LoadString(RelayText::kErrorTitle),
               kBoxIconError);
    return 1;
  }
  RecordInstallPath();
  LkBackgrnd relay;
  return relay.IsReady() ? relay.Run() : 1;
}

}  // namespace lark
