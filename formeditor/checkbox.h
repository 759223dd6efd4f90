#pragma once

#include <string>

#include "formeditor/base_object.h"

namespace lark {

// A box to tick, with its label in 10 point Arial, on white.
class CCheckbox : public CBaseObject {
 public:
  CCheckbox(CLKFormsDoc& document, const QRect& bounds);
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CCheckbox>(*this); }
  const char* GetClassName() const override { return "CCheckbox"; }

  // The state of the box in a new message.
  bool IsChecked() const { return isChecked_; }
  void SetChecked(bool isChecked);
  const std::string& GetLabel() const { return label_; }
  void SetLabel(std::string label);

  QRect GetBoxRect() const;
  QRect GetLabelRect() const;
  static QFont GetLabelFont();

  void Draw(QPainter& painter, DrawTarget target) const override;
  void Write(BigEndianWriter& file) override;
  void Read(BigEndianReader& file) override;
  void Serialize(QDataStream& stream) const override;
  void Deserialize(QDataStream& stream) override;

 private:
  bool isChecked_ = false;
  std::string label_;
};

}  // namespace lark
