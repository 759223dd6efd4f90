/*
 * Turns the stored preferences of the logged-in user into what the relay works with.
 * BuildFolderTable fills a fresh LkBackgndData, brings the accounts up to date and then replaces
 * settings_; SetWorkOffline takes the same way after changing one preference. The account object
 * is kept between loadings for the same mail folder, so that Reschedule can reckon the next checks
 * from the past ones. LkPopUserVerify stands apart and shares no state with this.
 */
#include "relay/relay_user.h"

#include <algorithm>
#include <limits>

#include "foundation/mac_date.h"
#include "foundation/zn_file.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "prefs/data_folders.h"
#include "prefs/lk_prefs_data.h"

namespace lark {
namespace {

ZNString Text(const PString& text) { return text.View(); }

// Values out of range go to the nearest end: -5 gives 0 and 70000 gives 65535, where a bare cast
// would give 4464.
uint16_t Minutes(int32_t minutes) {
  return static_cast<uint16_t>(std::clamp<int32_t>(minutes, 0, std::numeric_limits<uint16_t>::max()));
}

uint16_t OptionFlags(const RelaySystemPrefs& system) {
  constexpr uint8_t kNoSound = 1;
  constexpr uint8_t kDialUpConnection = 1;
  // kSendWithCheck is set whatever the user has chosen; the other flags depend on a preference
  // each.
  uint16_t flags = LkBackgndData::kSendWithCheck;
  // Each choice but 1 counts as a sound, also those for which SoundFile names no file.
  if (system.newMailSound != kNoSound) flags |= LkBackgndData::kSoundForNewMail;
  if (system.flashIcon) flags |= LkBackgndData::kFlashForNewMail;
  if (!system.workOnline) flags |= LkBackgndData::kWorkOffline;
  if (system.connectionType == kDialUpConnection) flags |= LkBackgndData::kDial;
  if (system.hangUpWhenDone) flags |= LkBackgndData::kHangUp;
  return flags;
}

// Choice 0 gives the standard file and 3 the user's own; with others the name is empty.
ZNString SoundFile(uint8_t choice, const PString& ownFile, const std::string& standardFile) {
  constexpr uint8_t kStandardSound = 0;
  constexpr uint8_t kOwnSound = 3;
  if (choice == kStandardSound) return standardFile;
  return choice == kOwnSound ? Text(ownFile) : ZNString();
}

void SetFolders(LkBackgndData& data, const std::string& mailFolder) {
  // The names are joined on as they are, so `mailFolder` must end in a backslash.
  data.inboxFolder = mailFolder + "InBox\\";
  data.outboxFolder = mailFolder + "OutBox\\";
  data.trashFolder = mailFolder + "Trash\\";
  data.sentMailFolder = mailFolder + "SentMail\\";
  data.workFolder = mailFolder + "BckgWork\\";
  data.deadMailFolder = mailFolder + "DeadMail\\";
  data.inboxIndex = data.outboxIndex = data.trashIndex = data.sentMailIndex = "DFile";
  data.installFolder = RecordedInstallPath();
  data.formName = "SHOW822.SCF";
  data.programPath = GetProgramFolder() + "\\LARKSENTRY.EXE";
}

void SetAccount(LkBackgndData& data, const AccountRecord& account) {
  data.accountName = Text(account.person.lastName) + "|" + Text(account.person.firstName);
  data.popServer = Text(account.popAccount) + "@" + Text(account.popHost);
  data.popPort = static_cast<uint16_t>(account.popPort);
  data.password = Text(account.popPassword);
  data.useApop = account.secure;
  data.smtpServer = Text(account.smtpHost);
  data.smtpPort = static_cast<uint16_t>(account.smtpPort);
  data.senderAddress = Text(account.person.email);
  // An error about one check is old news at the next. Where no interval is set, the default one counts.
  data.errorBoxTimeout =
      Minutes(account.checkMinutes > 0 ? account.checkMinutes : AccountRecord().checkMinutes);
}

// Accounts that have been checked keep their rhythm, with the interval that holds now.
void Reschedule(AccountDesc& account) {
  if (account.lastCheckTime == 0) return;
  // Times are in seconds: a last check at 100000 and an interval of 1800 give 101800. Without an
  // interval the next time becomes 0, which DropRequests passes over.
  account.nextCheckTime = account.checkInterval == 0 ? 0 : account.lastCheckTime + account.checkInterval;
}

}  // namespace

bool RelayUser::BuildFolderTable() {
  const LkPrefsData* prefs = LkPrefsData::Current();
  if (!prefs || !prefs->HasRelaySections()) return false;
  const RelaySystemPrefs& system = prefs->RelaySystemPrefs();
  const AccountsPrefs& accounts = prefs->AccountsPrefs();
  const RelaySendReceivePrefs& sendReceive = prefs->RelaySendReceivePrefs();
  const std::string userFolder = GetDataPath() + "\\" + std::string(CopyLoggedUserName().View()) + "\\";
  const std::string mailFolder = userFolder + "LKMAIL\\";

  LkBackgndData settings;
  settings.optionFlags = OptionFlags(system);
  settings.sizeLimit = sendReceive.SizeLimitBytes();
  // 0 turns the repeating off in NewMailNotice.
  settings.notificationRepeat = system.repeatNotification ? Minutes(system.repeatMinutes) : 0;
  SetFolders(settings, mailFolder);
  SetAccount(settings, accounts.mainAccount);
  // SetFolders must have run before this, since it fills installFolder.
  const std::string& install = settings.installFolder;
  settings.newMailSound = SoundFile(system.newMailSound, system.newMailSoundFile, install + "\\MAILNOTI.WAV");
  settings.urgentMailSound =
      SoundFile(system.urgentSound, system.urgentSoundFile, install + "\\URGENTNO.WAV");
  CreateMissingFolders(mailFolder + "DeadMail");

  BuildAccountDescription(mailFolder, accounts, system, sendReceive);
  settings_ = settings;
  dialUpEntry_ = Text(system.dialUpEntry);
  return true;
}

void RelayUser::BuildAccountDescription(const std::string& mailFolder, const AccountsPrefs& accounts,
                                        const RelaySystemPrefs& system,
                                        const RelaySendReceivePrefs& sendReceive) {
  // Another mail folder means another user, whose accounts must not inherit the check times of the
  // one before. For the same user LoadFromPrefs works on the object he already has.
  if (!account_ || mailFolder_ != mailFolder) {
    account_ = std::make_unique<AccountDesc>();
    mailFolder_ = mailFolder;
  }
  account_->baseFolder = DirectorySpec::DirectorySpecChild(DirectorySpec(), mailFolder, true);
  account_->workParentFolder = account_->baseFolder;
  // The server folders take the size limit over from their account.
  account_->sizeLimitOn = sendReceive.skipLargeMessages;
  account_->sizeLimit = sendReceive.SizeLimitBytes();
  account_->LoadFromPrefs(accounts, system);
  Reschedule(*account_);
  for (int i = 0; i < account_->SubAccountCount(); ++i) {
    AccountDesc& account = *account_->SubAccount(i);
    account.sizeLimitOn = account_->sizeLimitOn;
    account.sizeLimit = account_->sizeLimit;
    Reschedule(account);
  }
}

void RelayUser::SetWorkOffline(bool on) {
  LkPrefsData* prefs = LkPrefsData::Current();
  if (!prefs) return;
  prefs->SetWorkOnline(!on);
  // The loading turns the changed preference into the kWorkOffline flag that WorksOffline reads.
  BuildFolderTable();
}

AccountDesc* RelayUser::FindAccount(const std::string& key) {
  // Before the first loading this answers null for any key, as account_ is empty.
  if (!account_ || key == kMainAccount) return account_.get();
  for (int i = 0; i < account_->SubAccountCount(); ++i) {
    if (account_->SubAccount(i)->key == key) return account_->SubAccount(i);
  }
  return nullptr;
}

void RelayUser::DropRequests() {
  if (!account_) return;
  account_->ClearPendingChecks(true);
  const uint32_t now = GetMacEpochTime();
  const auto postpone = [now](AccountDesc& account) {
    // With 5000 as `now`, a check due at 4800 is marked as made, while one at 5200 keeps its time.
    // 0 is left alone, since no check is planned there.
    if (account.nextCheckTime != 0 && account.nextCheckTime <= now) account.MarkChecked(true);
  };
  postpone(*account_);
  for (int i = 0; i < account_->SubAccountCount(); ++i) postpone(*account_->SubAccount(i));
}

std::string LkPopUserVerify::GetPath() { return GetWindowsDirectory() + "\\LKUSER.DAT"; }

bool LkPopUserVerify::ReadUserFile(ZNString& accountName, ZNString& password, ZNString& server,
                                   ZNString& entryName) {
  const std::string path = GetPath();
  ZnFile file(path);
  if (!file.Exists() || !file.Open(kOpenRead | kOpenBinary)) return false;
  // Each text goes through `item`, so one that can't be read leaves the caller's old value, and
  // those after it aren't tried.
  for (ZNString* text : {&accountName, &password, &server, &entryName}) {
    ZNString item;
    if (!ReadBaseString(file, item)) break;
    *text = item;
  }
  // The answer is taken before Close. The file is then made private whether it was whole or not,
  // as a broken one may hold the password too.
  const bool isWhole = file.good();
  file.Close();
  MakeFilePrivate(path);
  return isWhole;
}

}  // namespace lark
