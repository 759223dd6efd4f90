/*
 * Runs a whole inbound conversion in a temporary folder for the tests. InboundMail writes the
 * message to a file, Convert turns it into the output file, and the accessors read that file back
 * through ReadLKRemote. Params and AddResource only have an effect before Convert, which reads
 * both the parameters and the resource folder.
 */
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "convert/core/conversion_params.h"
#include "convert/core/file_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/inbound/internet_to_larkspire.h"
#include "platform/files.h"
#include "platform/text_tables.h"
#include "testing/temporary_home.h"

namespace lark {

// Expects bare LF: a CR LF in the text would become CR CR LF.
inline std::string WithCrLf(std::string_view text) {
  std::string lines;
  for (char c : text) c == '\n' ? lines.append("\r\n") : lines.append(1, c);
  return lines;
}

// Macintosh text as UTF-8, with a bar for each line end.
inline std::string Shown(std::string_view macText) {
  // Replacing the CRs after the conversion is sound, since in UTF-8 the byte of an ASCII character
  // is never part of another one.
  std::string text = MacToUtf8(macText);
  for (char& c : text) {
    if (c == '\r') c = '|';
  }
  return text;
}

// A received message and what became of it. Its line ends may be given as LF; the file has CR LF.
class InboundMail {
 public:
  explicit InboundMail(std::string_view message) {
    params_.workFolder = home_.MakeFolder("Work");
    params_.defaultCharset = 2;
    input_ = VELLO_File(home_.Write("1.QIM", WithCrLf(message)));
    input_.Open(EngineOpen::kRead);
    output_.Open(EngineOpen::kReadWrite);
  }

  ConversionParams& Params() { return params_; }
  VELLO_File& Output() { return output_; }
  void AddResource(std::string_view name, std::string_view bytes) {
    home_.Write(resources_ + std::string(name), bytes);
  }

  InboundMail& Convert() {
    // Must be in place while the message is converted, and goes when Convert returns.
    const Conversion conversion(params_);
    FileStream message(input_);
    record_ = InternetToLarkspire(message, output_, Str255(home_.Path("Install")), params_.defaultCharset)
                  .Convert();
    return *this;
  }

  const DirectoryRecord& Record() const { return record_; }
  // Each call opens a new stream on the output, so readers don't share a position.
  ReadLKRemote Reader() const { return ReadLKRemote(std::make_unique<FileStream>(output_)); }
  size_t CountWorkFiles() const { return FindFiles(params_.workFolder + "*.tmp").value().size(); }

  std::string Value(int n) const { return Reader().OpenNthItem(n)->ReadToEnd(); }
  // The body is the last item of the form, whatever number of fields comes before it.
  std::string Body() const { return Value(Reader().FormItemCount()); }
  std::string Enclosure(int n) const { return Reader().OpenEnclosure(n)->ReadToEnd(); }

 private:
  // Stays the first member: the initializers of resources_ and output_ use it, and being destroyed
  // last it outlives the files in it.
  TemporaryHome home_;
  const std::string resources_ = home_.MakeFolder("Install");
  ConversionParams params_;
  VELLO_File input_;
  VELLO_File output_{home_.Path("1.EML")};
  DirectoryRecord record_;
};

}  // namespace lark
