#pragma once

#include <QCheckBox>
#include <QDialog>
#include <QRadioButton>
#include <QSlider>
#include <functional>

#include "ticker/lt_pref_data.h"

namespace lark {

// The preferences dialog. It changes the settings when the user accepts; place and width are none of its
// business.
class LtPreferences : public QDialog {
 public:
  // Pace, font and colour show at once: `tryOut` hears of each change.
  LtPreferences(LtPrefData& settings, std::function<void(const LtPrefData&)> tryOut, QWidget* parent);

  void accept() override;

 private:
  QWidget* MakeItemsBox();
  QLayout* MakeSpeedRow();
  QLayout* MakeButtonRow();

  void OnSpeed(int position);
  void OnFont();
  void OnColour();

  LtPrefData& settings_;
  LtPrefData choice_;
  const std::function<void(const LtPrefData&)> tryOut_;

  QRadioButton allMessages_{"All Messages"};
  QRadioButton unreadOnly_{"Unread Messages Only"};
  QCheckBox returnReceipts_{"Return Receipts"};
  QCheckBox subAccounts_{"Sub Accounts"};
  QCheckBox sharedMailBoxes_{"Shared Mailboxes"};
  QCheckBox hideWhenEmpty_{"Hide LK Pro Scrollbell When Nothing To Display"};
  QSlider speed_{Qt::Horizontal};
};

}  // namespace lark
