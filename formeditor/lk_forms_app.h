#pragma once

#include <QSessionManager>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "formeditor/main_frame.h"
#include "platform/desktop/window_presence.h"

namespace lark {

// The form editor as a whole: one of it runs at a time. It opens forms, remembers the last ones, and tells
// the desktop client when a form has got a name, just before the form is saved under it.
class CLKFormsApp {
 public:
  ~CLKFormsApp();

  // False when the program has nothing to do: another editor runs and is in front now, or no form could be
  // opened, or one was only to be printed. Arguments are host paths of forms; "-p" before one prints it,
  // "-pt" does so without a question on the printer that is named behind it.
  bool InitInstance(const std::vector<std::string>& arguments);

  CMainFrame& GetMainFrame() { return *frame_; }

  void OnFileNew();
  void OnFileOpen();
  // A form that is open already comes to the front. False when it can't be opened: the user is told.
  bool OpenDocumentFile(const std::string& path);
  void ShowAbout();

  // Tells the desktop client that a form is new or has changed. False when it isn't running.
  static bool NotifyClient();

 private:
  static bool ActivatePreviousInstance();
  static std::optional<FormPlace> ChoosePlace(const FormPlace& proposal);
  std::unique_ptr<CLKFormsDoc> MakeDocument();
  void OnPlaceChanged(const CLKFormsDoc& form);
  void ShowRecentForms();
  void Print(const std::vector<std::string>& arguments);
  void OnCommitData(QSessionManager& session);
  void OnEndSession();

  std::unique_ptr<CMainFrame> frame_;
  std::unique_ptr<WindowPresence> presence_;
  WindowHandle session_ = kNoWindow;
};

}  // namespace lark
