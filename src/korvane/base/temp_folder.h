#ifndef KORVANE_BASE_TEMP_FOLDER_H_
#define KORVANE_BASE_TEMP_FOLDER_H_

#include <string>

namespace base {

// An empty folder for one test, also when others run at the same time. It
// vanishes with this object.
class TempFolder {
 public:
  TempFolder();
  ~TempFolder();
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  std::string PathOf(const std::string& name) const { return path_ + name; }

 private:
  std::string path_;  // Ends with a slash.
};

// All of a file, or nothing if it cannot be read.
std::string ReadFile(const std::string& path);

}  // namespace base

#endif  // KORVANE_BASE_TEMP_FOLDER_H_
