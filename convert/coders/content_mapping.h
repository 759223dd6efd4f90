#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "convert/core/four_char_code.h"

namespace lark {

// The table "Content.map", which ties the extensions and the Macintosh types of files to MIME types. Each of
// its lines is "extension,creator,type,MIME type,MIME subtype"; lines without four commas are skipped. The
// first record that matches answers. Letter case counts only in Macintosh codes.
class ContentMapping {
 public:
  struct MimeType {
    std::string type = "application";
    std::string subtype = "octet-stream";
    bool operator==(const MimeType&) const = default;
  };
  struct MacType {
    FourCharCode type = kUnknownCode;
    FourCharCode creator = kUnknownCode;
    bool operator==(const MacType&) const = default;
  };

  // The file is read when the first answer is wanted. Without it a table of common kinds serves.
  explicit ContentMapping(std::string_view path) : path_(path) {}

  // Whether it can tell anything by Macintosh codes.
  bool KnowsMacTypes() const;

  // These answer with the defaults above when no record matches.
  MimeType MimeTypeForExtension(std::string_view extension) const;
  MimeType MimeTypeForMacType(FourCharCode type, FourCharCode creator) const;
  MacType MacTypeForExtension(std::string_view extension) const;
  MacType MacTypeForMimeType(std::string_view type, std::string_view subtype) const;

 private:
  struct Record {
    std::string extension;
    std::optional<FourCharCode> creatorCode;  // none matches no code
    std::optional<FourCharCode> typeCode;
    MimeType mime;

    MacType Mac() const { return {typeCode.value_or(kUnknownCode), creatorCode.value_or(kUnknownCode)}; }
  };

  static std::optional<Record> ParseRecordLine(std::string_view line);

  const std::vector<Record>& Records() const;

  std::string path_;
  mutable std::optional<std::vector<Record>> records_;
};

}  // namespace lark
