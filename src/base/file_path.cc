/*
 * Cuts and joins paths as plain text, and reads regular files whole into memory. The split
 * functions build on each other: the extension comes from the base name, and that from the split
 * at the last slash.
 */
#include "base/file_path.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cstdio>
#include <memory>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"

namespace base {

std::string JoinPath(absl::string_view a, absl::string_view b) {
  if (a.empty()) return std::string(b);
  if (b.empty()) return std::string(a);
  const bool slash_ends_a = absl::EndsWith(a, "/");
  const bool slash_begins_b = absl::StartsWith(b, "/");
  // With a slash on both sides one is dropped: "dir/" and "/f" give "dir/f".
  if (slash_ends_a && slash_begins_b) b.remove_prefix(1);
  return absl::StrCat(a, slash_ends_a || slash_begins_b ? "" : "/", b);
}

std::string ResolvePath(absl::string_view directory, absl::string_view path) {
  if (absl::StartsWith(path, "/")) return std::string(path);
  return absl::StrCat(directory, "/", path);
}

std::pair<absl::string_view, absl::string_view> SplitFilePath(
    absl::string_view path) {
  const size_t slash = path.rfind('/');
  if (slash == absl::string_view::npos) return {"", path};
  // A slash at index 0 is the root and stays, as an empty first part would mean that there was no
  // slash.
  return {path.substr(0, slash == 0 ? 1 : slash), path.substr(slash + 1)};
}

absl::string_view FileBasename(absl::string_view path) {
  return SplitFilePath(path).second;
}

std::pair<absl::string_view, absl::string_view> SplitFileExtension(
    absl::string_view path) {
  // Taking the name first keeps dots in folders out: "a.b/c" has no extension.
  const absl::string_view name = FileBasename(path);
  const size_t dot = name.rfind('.');
  if (dot == absl::string_view::npos) return {name, ""};
  return {name.substr(0, dot), name.substr(dot + 1)};
}

absl::string_view FileExtension(absl::string_view path) {
  return SplitFileExtension(path).second;
}

}  // namespace base

namespace pellux {
namespace {

// Bytes. No model or tuning file comes near it, and whatever lies in the place
// of one must not claim all memory.
constexpr off_t kMaxFileSize = 1 << 29;

}  // namespace

std::optional<std::vector<uint8_t>> ReadFileToVector(const std::string& path) {
  // Otherwise opening a pipe would wait for its writer.
  const int fd = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  // After a failed open fd is -1, for which fdopen returns null, and unique_ptr does not call
  // fclose on null.
  const std::unique_ptr<FILE, int (*)(FILE*)> file(fdopen(fd, "rb"), &fclose);
  struct stat status;
  // The size may only be trusted for regular files, so the kind is tested before it.
  if (file == nullptr || fstat(fd, &status) != 0 || !S_ISREG(status.st_mode) ||
      status.st_size > kMaxFileSize) {
    return {};
  }
  std::vector<uint8_t> bytes(status.st_size);
  // A file that shrank since fstat reads short and gives nothing. An empty one reads 0 of 0 bytes
  // and gives an empty vector.
  if (fread(bytes.data(), 1, bytes.size(), file.get()) != bytes.size()) {
    return {};
  }
  return bytes;
}

}  // namespace pellux
