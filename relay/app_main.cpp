/*
 * Lets one relay run at a time: a named mutex that existed before this call ends it with a message
 * and exit code 1.
 */
#include "relay/app_main.h"

#include "platform/message_box.h"
#include "platform/named_objects.h"
#include "relay/lk_backgrnd.h"
#include "relay/relay_texts.h"

namespace lark {

int AppMain() {
  const auto instance = NamedMutex::Create("RUVOD20_ODOVI", true);
  if (instance && instance->Existed()) {
    MessageBox(kNoWindow, LoadString(RelayText::kAlreadyRunning), LoadString(RelayText::kErrorTitle),
               kBoxIconError);
    return 1;
  }
  // Declared after the mutex, so the relay is gone before the name is given up.
  LkBackgrnd relay;
  return relay.IsReady() ? relay.Run() : 1;
}

}  // namespace lark
