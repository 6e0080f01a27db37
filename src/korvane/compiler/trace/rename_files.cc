/*
 * Writes a text file for each processor that has names: the names first, then the pairs of
 * locations found on it. Names must come first, since they alone open files, while locations only
 * look them up. The map owns the streams and closes them on return.
 */
#include "korvane/compiler/trace/rename_files.h"

#include <fstream>
#include <locale>
#include <map>
#include <optional>

#include "base/log.h"
#include "korvane/base/parse_number.h"

namespace korvane {

void WriteTraceRenameFiles(const std::vector<TraceName>& names,
                           const std::vector<RenamedLocation>& locations,
                           const std::string& folder) {
  std::map<int32_t, std::ofstream> files;
  for (const TraceName& name : names) {
    // Only a processor's first name opens a file, so its later launches share that one.
    const auto [file, is_new] = files.try_emplace(name.processor);
    if (is_new) {
      const std::string path = folder + "/stp" +
                               std::to_string(name.processor) + "_launch" +
                               std::to_string(name.launch) + ".rename";
      file->second.open(path);
      file->second.imbue(std::locale::classic());
      // A stream that failed stays in the map and ignores what is written to it, so each file logs
      // this once.
      if (!file->second) LOG(ERROR) << "Cannot write " << path;
    }
    file->second << "NAME " << name.name;
    if (name.index != 0) file->second << "@" << name.index;
    file->second << '\n';
  }
  for (const auto& [location, renamed] : locations) {
    const std::optional<int32_t> processor =
        base::ParseInteger<int32_t>(renamed.stage, 10);
    if (!processor.has_value()) {
      LOG(ERROR) << renamed.stage << " is no processor";
      continue;
    }
    const auto file = files.find(*processor);
    if (file == files.end()) continue;
    file->second << location << ' ' << renamed << '\n';
  }
}

}  // namespace korvane
