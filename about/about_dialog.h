#pragma once

#include <QDialog>
#include <QImage>
#include <QPlainTextEdit>
#include <string_view>

#include "about/about_layouts.h"
#include "platform/desktop/about_library.h"

namespace lark {

// The About box: the caller's two pictures, its version, and notes that the user picks from a menu.
class AboutDialog : public QDialog {
 public:
  // What the caller shows. Texts are Windows-1252.
  struct Contents {
    QImage emblem;
    QImage banner;
    std::string_view version;
    std::string_view entries;
  };

  AboutDialog(const AboutLayout& layout, const Contents& contents, QWidget* parent);

 protected:
  void showEvent(QShowEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  QRect Place(const QRect& units) const;
  void AddText(const char* name, const QString& text, const QRect& units);
  void AddVersion(std::string_view version);
  void AddNotes(std::string_view entries);
  void AddOk();
  void DrawLogo(QPainter& painter, const QImage& logo, const QRect& frame) const;

  const AboutLayout& layout_;
  const QImage emblem_;
  const QImage banner_;
  QPlainTextEdit* notes_ = nullptr;
};

}  // namespace lark
