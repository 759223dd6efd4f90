#pragma once

#include <QDir>
#include <QMainWindow>
#include <QMdiArea>
#include <QMenu>
#include <QPrinter>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "formeditor/child_frame.h"
#include "formeditor/editor_commands.h"
#include "formeditor/property_sheet.h"
#include "formeditor/style_bar.h"

namespace lark {

// The editor's window: menus, bars, a tab for each form, and the window of object properties. Commands about
// the active form are carried out here; the others are told to the application.
class CMainFrame : public QMainWindow {
  Q_OBJECT

 public:
  CMainFrame();
  ~CMainFrame() override;

  void AddForm(std::unique_ptr<CLKFormsDoc> document);
  // Brings the form with this file to the front; false when it isn't open.
  bool ActivateForm(const std::string& path);
  // The active one last, before it those that were active earlier.
  std::vector<CChildFrame*> GetForms() const;
  // Null while no form is open.
  CLKFormsView* GetActiveView() const;

  void DoCommand(Command command);
  // Without asking for the printer.
  void PrintTo(const std::string& printer);

  // Whether all forms may go: see CChildFrame::SaveModified.
  bool SaveAllModified();

  QAction* GetAction(Command command) const { return actions_.at(command); }

  // The selection's properties; the window stays until the user closes it.
  void ShowObjectProperties();
  void HideObjectProperties();
  CPropertySheetFrame* GetPropertiesWindow() const { return properties_; }

  struct RecentForm {
    std::string title;
    std::string path;
  };
  void SetRecentForms(const std::vector<RecentForm>& forms);

 signals:
  void NewWanted();
  void OpenWanted();
  void AboutWanted();
  void RecentFormWanted(const std::string& path);
  // All forms are saved or given up.
  void Closed();

 protected:
  void closeEvent(QCloseEvent* event) override;
  bool event(QEvent* event) override;

 private:
  void MakeActions();
  void MakeMenus();
  void MakeBars();
  // With a command of the View menu that shows and hides it.
  void AddBar(Qt::ToolBarArea area, QToolBar* bar, const char* text, const char* prompt);
  void ListenToStyles();
  void AddCommands(QWidget& target, CommandList commands);

  CChildFrame* GetActiveForm() const;
  void OnActivate();
  void OnClipboardChange();
  void UpdateState();
  CommandState GetCommandState(Command command) const;
  void ShowContextMenu(const QPoint& point, bool isOnObject);
  QPrinter& Printer();
  // Prints the active form. The print queue shows its name.
  void Print(QPrinter& printer);
  // The print dialog offers a file besides the printers: with the form's title, in the folder of the last
  // one.
  void ProposeFile();
  void OnPrint();
  void OnPrintPreview();
  void OnPrintSetup();

  std::map<Command, QAction*> actions_;
  QMdiArea* forms_;
  CStyleBar* styles_ = nullptr;
  CPropertySheetFrame* properties_ = nullptr;
  QMenu itemMenu_{this};
  QMenu pageMenu_{this};
  QMenu* fileMenu_ = nullptr;
  QMenu* viewMenu_ = nullptr;
  QAction* recentEnd_ = nullptr;
  QList<QAction*> recent_;
  std::unique_ptr<QPrinter> printer_;
  QString printFolder_ = QDir::homePath();
  int untitledForms_ = 0;
};

}  // namespace lark
