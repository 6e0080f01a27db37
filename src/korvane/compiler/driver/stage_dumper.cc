/*
 * Writes the current text of a program to a new file at each call of Dump, with a running number
 * in its name.
 */
#include "korvane/compiler/driver/stage_dumper.h"

#include "absl/strings/str_format.h"
#include "absl/time/clock.h"
#include "base/vlog.h"
#include "korvane/compiler/driver/dump_file.h"
#include "korvane/compiler/representation/hover_highlight_page.h"

namespace korvane::translation {

StageDumper::StageDumper(const Program& program,
                         const TranslatorOptions& options)
    : program_(program), options_(options), last_dump_(absl::Now()) {}

void StageDumper::Dump(std::string_view stage) {
  if (options_.dump_path.empty()) return;
  const absl::Time now = absl::Now();
  VLOG(1) << absl::ToInt64Milliseconds(now - last_dump_) << " " << stage;
  // Taken before the files are written, so the next time in the log includes the writing of this
  // dump.
  last_dump_ = now;
  const std::string text = program_.ToString();
  if (options_.dump_html) {
    Write(stage, ".tmp.visa.html", MakeHoverHighlightPage(text));
  }
  Write(stage, ".tmp.visa", text);
  // Raised after both files, so that a page and its text share a number.
  ++number_;
}

void StageDumper::Write(std::string_view stage, std::string_view suffix,
                        const std::string& text) const {
  const std::string name =
      absl::StrFormat("%s_%04d_%s%s", program_.name(), number_, stage, suffix);
  WriteDump(GetDumpPath(options_, name), text);
}

}  // namespace korvane::translation
