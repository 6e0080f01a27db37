#include "korvane/compiler/driver/stage_dumper.h"

#include <fstream>

#include "absl/strings/str_format.h"
#include "absl/strings/str_replace.h"
#include "absl/time/clock.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/hover_highlight_page.h"

namespace korvane::translation {

StageDumper::StageDumper(const Program& program,
                         const TranslatorOptions& options)
    : program_(program),
      folder_(options.dump_path),
      writes_pages_(options.dump_html),
      last_dump_(absl::Now()) {}

void StageDumper::Dump(std::string_view stage) {
  if (folder_.empty()) return;
  const absl::Time now = absl::Now();
  VLOG(1) << absl::ToInt64Milliseconds(now - last_dump_) << " " << stage;
  last_dump_ = now;
  const std::string text = program_.ToString();
  if (writes_pages_) {
    Write(stage, ".tmp.visa.html", MakeHoverHighlightPage(text));
  }
  Write(stage, ".tmp.visa", text);
  ++number_;
}

void StageDumper::Write(std::string_view stage, std::string_view suffix,
                        const std::string& text) const {
  // Names come from stored pipelines: they must not lead to other folders.
  const std::string name = absl::StrReplaceAll(program_.name(), {{"/", "_"}});
  std::ofstream(
      absl::StrFormat("%s/%s_%04d_%s%s", folder_, name, number_, stage, suffix))
      << text;
}

}  // namespace korvane::translation
