/*
 * Turns macros of the build and of the compiler into texts that stay valid until the process ends.
 * Settings left empty become null, and the time of the build is put together on the first call and
 * then kept.
 */
#include "base/build_info.h"

#include <string>

#include "absl/strings/str_cat.h"
#include "absl/time/time.h"

namespace build_info {
namespace {

const char* NullIfEmpty(const char* text) {
  return text[0] == '\0' ? nullptr : text;
}

// The compiler runs in UTC for this file.
std::string DescribeBuildTime() {
  // ParseTime reads a text without an offset as UTC. "Jan  1 1970 00:01:00" thus gives 60 seconds.
  const std::string date = __DATE__ " " __TIME__;
  absl::Time time;
  std::string error;
  if (!absl::ParseTime("%b %e %Y %H:%M:%S", date, &time, &error)) return date;
  return absl::StrCat("Built on ", date, " (", absl::ToUnixSeconds(time), ")");
}

}  // namespace

const char* Client() { return NullIfEmpty(QUILL_BUILD_CLIENT); }
const char* BuildTool() { return QUILL_BUILD_TOOL; }
const char* OutputPath() { return "src/libzenv_quillrun.so"; }
const char* Label() { return nullptr; }

const char* BuildTime() {
  // Never deleted, so the pointer stays good even while other statics are destroyed.
  static const std::string* const text = new std::string(DescribeBuildTime());
  return text->c_str();
}

const char* SourceRevision() { return NullIfEmpty(QUILL_SOURCE_REVISION); }
const char* TargetLabel() { return "//src:libzenv_quillrun.so"; }

bool IsSlow() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  return true;
#else
  return false;
#endif
}

bool IsVerifiable() { return false; }
const char* FdoType() { return "plain"; }
const char* LtoType() { return "none"; }

}  // namespace build_info
