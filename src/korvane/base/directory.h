#ifndef KORVANE_BASE_DIRECTORY_H_
#define KORVANE_BASE_DIRECTORY_H_

#include <filesystem>
#include <optional>
#include <string>
#include <system_error>

namespace base {

// Makes the directory and those above it. Also true if it was there before.
bool MakeDirectories(const std::string& path);

// The directories inside another one, in no order:
//
//   DirectoryIterator directories;
//   if (!directories.Open(root)) return Fail(directories.error());
//   while (const auto name = directories.Next()) Visit(root + "/" + *name);
//   if (directories.error()) return Fail(directories.error());
class DirectoryIterator {
 public:
  // May be called again.
  bool Open(const std::string& path);
  // The same where nobody expects a directory: nothing is logged.
  bool TryOpen(const std::string& path);
  // Without the path. Nothing at the end, and after an error.
  std::optional<std::string> Next();

  // Why the last call failed, if it did; it is in the log, too.
  const std::error_code& error() const { return error_; }

 private:
  std::filesystem::directory_iterator position_;
  std::error_code error_;
};

}  // namespace base

#endif  // KORVANE_BASE_DIRECTORY_H_
