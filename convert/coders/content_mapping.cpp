/*
 * Maps file extensions, MIME types and Macintosh type and creator codes onto one another from a
 * list of text lines. The first lookup reads the list at path_, or takes kCommonKinds when no text
 * comes from there, and keeps the parsed records in records_ for later calls. The lookups walk the
 * records in order and return the first match, so earlier lines win; without a match they return a
 * default value.
 */
#include "convert/coders/content_mapping.h"

#include <algorithm>

#include "convert/coders/tag_scanner.h"
#include "platform/files.h"

namespace lark {
namespace {

// Without Macintosh codes: received files keep theirs.
constexpr std::string_view kCommonKinds =
    "txt,,,text,plain\n"
    "htm,,,text,html\n"
    "html,,,text,html\n"
    "csv,,,text,csv\n"
    "xml,,,text,xml\n"
    "ics,,,text,calendar\n"
    "vcf,,,text,vcard\n"
    "rtf,,,application,rtf\n"
    "pdf,,,application,pdf\n"
    "doc,,,application,msword\n"
    "xls,,,application,vnd.ms-excel\n"
    "ppt,,,application,vnd.ms-powerpoint\n"
    "docx,,,application,vnd.openxmlformats-officedocument.wordprocessingml.document\n"
    "xlsx,,,application,vnd.openxmlformats-officedocument.spreadsheetml.sheet\n"
    "pptx,,,application,vnd.openxmlformats-officedocument.presentationml.presentation\n"
    "odt,,,application,vnd.oasis.opendocument.text\n"
    "ods,,,application,vnd.oasis.opendocument.spreadsheet\n"
    "odp,,,application,vnd.oasis.opendocument.presentation\n"
    "jpg,,,image,jpeg\n"
    "jpeg,,,image,jpeg\n"
    "png,,,image,png\n"
    "gif,,,image,gif\n"
    "tif,,,image,tiff\n"
    "tiff,,,image,tiff\n"
    "bmp,,,image,bmp\n"
    "svg,,,image,svg+xml\n"
    "webp,,,image,webp\n"
    "heic,,,image,heic\n"
    "mp3,,,audio,mpeg\n"
    "wav,,,audio,wav\n"
    "m4a,,,audio,mp4\n"
    "ogg,,,audio,ogg\n"
    "zip,,,application,zip\n"
    "gz,,,application,gzip\n"
    "tar,,,application,x-tar\n"
    "7z,,,application,x-7z-compressed\n";

// Without the blanks around it, in lower case.
std::string NormalText(std::string_view field) {
  SkipWhiteSpace(field);
  // If the field held only blanks, find_last_not_of gives npos, and npos + 1 is 0, so the text
  // becomes empty.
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
  // Bytes after the fourth are ignored. The closing 0 gives the array the shape of a four-letter
  // literal.
  const char code[] = {field[0], field[1], field[2], field[3], '\0'};
  return FourChars(code);
}

}  // namespace

const std::vector<ContentMapping::Record>& ContentMapping::Records() const {
  // Once the records are there, later changes to the file go unseen.
  if (records_) return *records_;
  records_.emplace();
  // Has to outlive the loop, since rest and the lines cut from it are views into it.
  const std::string text = ReadWholeFile(path_).value_or(std::string(kCommonKinds));
  std::string_view rest = text;
  while (!rest.empty()) {
    if (auto record = ParseRecordLine(TakeUntil(rest, "\r\n"))) records_->push_back(*std::move(record));
    // Removes one line-end character. Between CR and LF an empty line remains, which has no commas
    // and so gives no record.
    if (!rest.empty()) rest.remove_prefix(1);
  }
  return *records_;
}

std::optional<ContentMapping::Record> ContentMapping::ParseRecordLine(std::string_view line) {
  std::string_view fields[4];
  for (std::string_view& field : fields) {
    field = TakeUntil(line, ",");
    // Nothing left means that no comma followed, so a line with fewer than four is skipped. From
    // txt,,,text,plain the loop takes txt, two empty codes and text, and plain is left as the
    // subtype.
    if (line.empty()) return std::nullopt;
    line.remove_prefix(1);
  }
  return Record{NormalText(fields[0]),
                ParseCode(fields[1]),
                ParseCode(fields[2]),
                {NormalText(fields[3]), NormalText(line)}};
}

ContentMapping::MimeType ContentMapping::MimeTypeForExtension(std::string_view extension) const {
  for (const Record& record : Records()) {
    if (EqualNoCase(record.extension, extension)) return record.mime;
  }
  return {};
}

ContentMapping::MimeType ContentMapping::MimeTypeForMacType(FourCharCode type, FourCharCode creator) const {
  for (const Record& record : Records()) {
    // An empty optional equals no code, so records without Macintosh codes don't match here.
    if (record.typeCode == type && record.creatorCode == creator) return record.mime;
  }
  return {};
}

bool ContentMapping::KnowsMacTypes() const {
  // False for the built-in list, where the code fields are empty. A type alone is enough; the
  // creator isn't looked at.
  return std::ranges::any_of(Records(), [](const Record& record) { return record.typeCode.has_value(); });
}

ContentMapping::MacType ContentMapping::MacTypeForExtension(std::string_view extension) const {
  for (const Record& record : Records()) {
    // The first line with this extension decides, even if only a later one has codes.
    if (EqualNoCase(record.extension, extension)) return record.Mac();
  }
  return {};
}

ContentMapping::MacType ContentMapping::MacTypeForMimeType(std::string_view type,
                                                           std::string_view subtype) const {
  for (const Record& record : Records()) {
    // Several extensions may share a MIME type: in the built-in list image/jpeg belongs to jpg and
    // jpeg, and the jpg line is found first.
    if (EqualNoCase(record.mime.type, type) && EqualNoCase(record.mime.subtype, subtype)) return record.Mac();
  }
  return {};
}

}  // namespace lark
