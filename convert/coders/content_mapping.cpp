#include "convert/coders/content_mapping.h"

#include <algorithm>

#include "convert/coders/tag_scanner.h"
#include "platform/files.h"

namespace lark {
namespace {

constexpr std::string_view kCommonKinds =
    "txt,ttxt,TEXT,text,plain\n"
    "htm,????,TEXT,text,html\n"
    "html,????,TEXT,text,html\n"
    "csv,????,TEXT,text,csv\n"
    "ics,????,TEXT,text,calendar\n"
    "rtf,????,RTF ,application,rtf\n"
    "pdf,????,PDF ,application,pdf\n"
    "doc,????,W8BN,application,msword\n"
    "xls,????,XLS8,application,vnd.ms-excel\n"
    "ppt,????,SLD8,application,vnd.ms-powerpoint\n"
    "docx,,,application,vnd.openxmlformats-officedocument.wordprocessingml.document\n"
    "xlsx,,,application,vnd.openxmlformats-officedocument.spreadsheetml.sheet\n"
    "pptx,,,application,vnd.openxmlformats-officedocument.presentationml.presentation\n"
    "odt,,,application,vnd.oasis.opendocument.text\n"
    "ods,,,application,vnd.oasis.opendocument.spreadsheet\n"
    "jpg,????,JPEG,image,jpeg\n"
    "jpeg,????,JPEG,image,jpeg\n"
    "png,????,PNGf,image,png\n"
    "gif,????,GIFf,image,gif\n"
    "tif,????,TIFF,image,tiff\n"
    "tiff,????,TIFF,image,tiff\n"
    "bmp,????,BMPp,image,bmp\n"
    "mp3,????,MPG3,audio,mpeg\n"
    "wav,????,WAVE,audio,wav\n"
    "zip,????,ZIP ,application,zip\n"
    "gz,????,Gzip,application,gzip\n";

// Without the blanks around it, in lower case.
std::string NormalText(std::string_view field) {
  SkipWhiteSpace(field);
  field = field.substr(0, field.find_last_not_of(kWhiteSpace) + 1);
  std::string text(field);
  for (char& letter : text) {
    if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter + ('a' - 'A'));
  }
  return text;
}

// Blanks belong to the code. A field that is too short holds none.
std::optional<FourCharCode> ParseCode(std::string_view field) {
  if (field.size() < 4) return std::nullopt;
  const char code[] = {field[0], field[1], field[2], field[3], '\0'};
  return FourChars(code);
}

}  // namespace

ContentMapping::ContentMapping(std::string_view path) {
  const std::string text = ReadWholeFile(path).value_or(std::string(kCommonKinds));
  std::string_view rest = text;
  while (!rest.empty()) {
    if (auto record = ParseRecordLine(TakeUntil(rest, "\r\n"))) records_.push_back(*std::move(record));
    if (!rest.empty()) rest.remove_prefix(1);
  }
}

std::optional<ContentMapping::Record> ContentMapping::ParseRecordLine(std::string_view line) {
  std::string_view fields[4];
  for (std::string_view& field : fields) {
    field = TakeUntil(line, ",");
    if (line.empty()) return std::nullopt;
    line.remove_prefix(1);
  }
  return Record{NormalText(fields[0]),
                ParseCode(fields[1]),
                ParseCode(fields[2]),
                {NormalText(fields[3]), NormalText(line)}};
}

ContentMapping::MimeType ContentMapping::MimeTypeForExtension(std::string_view extension) const {
  for (const Record& record : records_) {
    if (EqualNoCase(record.extension, extension)) return record.mime;
  }
  return {};
}

ContentMapping::MimeType ContentMapping::MimeTypeForMacType(FourCharCode type, FourCharCode creator) const {
  for (const Record& record : records_) {
    if (record.typeCode == type && record.creatorCode == creator) return record.mime;
  }
  return {};
}

ContentMapping::MacType ContentMapping::MacTypeForExtension(std::string_view extension) const {
  for (const Record& record : records_) {
    if (EqualNoCase(record.extension, extension)) return record.Mac();
  }
  return {};
}

ContentMapping::MacType ContentMapping::MacTypeForMimeType(std::string_view type,
                                                           std::string_view subtype) const {
  for (const Record& record : records_) {
    if (EqualNoCase(record.mime.type, type) && EqualNoCase(record.mime.subtype, subtype)) return record.Mac();
  }
  return {};
}

}  // namespace lark
