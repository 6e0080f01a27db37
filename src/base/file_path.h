#ifndef BASE_FILE_PATH_H_
#define BASE_FILE_PATH_H_

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/string_view.h"

// Paths are plain texts here, split at "/" and ".". Only ReadFileToVector looks
// at the file system. Views point into the given path.
namespace base {

// Puts one slash between two parts. An empty part leaves the other as it is.
std::string JoinPath(absl::string_view a, absl::string_view b);

// Where a path leads from a directory: absolute ones leave it.
std::string ResolvePath(absl::string_view directory, absl::string_view path);

// "a/b/c" is "a/b" and "c", "/f" is "/" and "f", "f" is "" and "f".
std::pair<absl::string_view, absl::string_view> SplitFilePath(
    absl::string_view path);
absl::string_view FileBasename(absl::string_view path);

// Base name without and with only what follows its last dot: "a/b.tar.gz" is
// "b.tar" and "gz".
std::pair<absl::string_view, absl::string_view> SplitFileExtension(
    absl::string_view path);
absl::string_view FileExtension(absl::string_view path);

}  // namespace base

namespace pellux {

// The whole file, or nothing when it cannot be read completely, is larger than
// 512 MB or is no file at all, such as a folder or a pipe.
std::optional<std::vector<uint8_t>> ReadFileToVector(const std::string& path);

}  // namespace pellux

#endif  // BASE_FILE_PATH_H_
