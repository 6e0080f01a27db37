/*
 * Makes paths for dumps, where a slash in a name becomes an underscore, and writes their text.
 */
#include "korvane/compiler/driver/dump_file.h"

#include <fstream>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "base/vlog.h"

namespace korvane::translation {

std::string GetDumpPath(const TranslatorOptions& options,
                        std::string_view name) {
  return absl::StrCat(options.dump_path, "/",
                      absl::StrReplaceAll(std::string(name), {{"/", "_"}}));
}

void WriteDump(const std::string& path, const std::string& text) {
  std::ofstream file(path);
  file << text;
  // A file that did not open has already failed, so this reports it as well.
  if (!file.flush()) VLOG(1) << "Cannot write " << path;
}

}  // namespace korvane::translation
