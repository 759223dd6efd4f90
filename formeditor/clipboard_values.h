#pragma once

#include <QDataStream>
#include <QImage>
#include <string>

namespace lark {

// Texts and pictures of elements in their clipboard form. What no element could hold leaves the stream in the
// state ReadCorruptData.

void WriteClipboardText(QDataStream& stream, const std::string& text);
std::string ReadClipboardText(QDataStream& stream);

void WriteClipboardPicture(QDataStream& stream, const QImage& picture);
// A picture that was written in this format.
QImage ReadClipboardPicture(QDataStream& stream, QImage::Format format);

}  // namespace lark
