/*
 * Makes directories and lists those inside another one. The iterator keeps its position and last
 * error between calls: opening sets both, and Next() moves on until the end or a failure.
 */
#include "korvane/base/directory.h"

#include "base/log.h"

namespace base {

namespace fs = std::filesystem;

bool MakeDirectories(const std::string& path) {
  if (path.empty()) return true;  // Where we are.
  std::error_code error;
  fs::create_directories(path, error);
  return !error;
}

bool DirectoryIterator::Open(const std::string& path) {
  if (TryOpen(path)) return true;
  LOG(ERROR) << "Error opening directory '" << path
             << "': " << error_.message();
  return false;
}

bool DirectoryIterator::TryOpen(const std::string& path) {
  // Success clears an earlier error. After a failure the position is the end, so Next() returns
  // nothing.
  position_ = fs::directory_iterator(path, error_);
  return !error_;
}

std::optional<std::string> DirectoryIterator::Next() {
  while (position_ != fs::directory_iterator()) {
    // Copied, because moving on invalidates what the position refers to.
    const fs::directory_entry entry = *position_;
    position_.increment(error_);
    if (error_) {
      LOG(ERROR) << "Error reading directory: " << error_.message();
      return std::nullopt;
    }
    // An entry that has just been removed is no directory any more.
    std::error_code gone;
    // With its own error code, an entry that cannot be examined is skipped and error() stays
    // clear.
    if (entry.is_directory(gone)) return entry.path().filename().string();
  }
  return std::nullopt;
}

}  // namespace base
