/*
 * Keeps a ring of text lines about one thread's calls into a library that is opened at run time.
 * BeginCall() and EndCall() bracket a call, and Print() and SecondsInCall() read what they left.
 * OpenLibrary() must come before FindInLibrary().
 */
#include "wireless/android/camera/quillrun/careless_host/call_diary.h"

#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>

namespace wireless_android_camera {
namespace quillrun {
namespace {

thread_local CallDiary* current_diary = nullptr;

void* library = nullptr;

void* OrExit(void* found) {
  if (found != nullptr) return found;
  printf("%s\n", dlerror());
  exit(1);
}

// All processes of a machine agree on it.
int64_t NowNs() {
  return std::chrono::steady_clock::now().time_since_epoch() /
         std::chrono::nanoseconds(1);
}

}  // namespace

CallDiary* CallDiary::Current() { return current_diary; }
void CallDiary::SetCurrent(CallDiary* diary) { current_diary = diary; }

void CallDiary::Write(const std::string& line) {
  char* const to = lines_[num_lines_ % kNumLines];
  // copy() returns at most 399, which leaves room for the terminator.
  to[line.copy(to, kLineSize - 1)] = '\0';
  ++num_lines_;
}

void CallDiary::WriteLog(const char* text) {
  has_logged_ = true;
  Write(std::string("    ") + text);
}

void CallDiary::BeginCall(const std::string& call) {
  Write(call);
  ++num_calls_;
  has_logged_ = false;
  call_start_ns_ = NowNs();
}

void CallDiary::EndCall() { call_start_ns_ = 0; }

void CallDiary::Print(FILE* file) const {
  const uint32_t end = num_lines_;
  // After 75 lines this runs from 15 to 74; after 10 it starts at 0 instead of wrapping.
  for (uint32_t i = end - std::min(end, kNumLines); i < end; ++i) {
    const std::string line = lines_[i % kNumLines];
    fprintf(file, "%s%s", line.c_str(),
            !line.empty() && line.back() == '\n' ? "" : "\n");
  }
}

double CallDiary::SecondsInCall() const {
  // Read once, as EndCall() may set it to 0 between the test and the subtraction.
  const int64_t start_ns = call_start_ns_;
  return start_ns == 0 ? 0 : static_cast<double>(NowNs() - start_ns) * 1e-9;
}

void OpenLibrary(const char* path) {
  // RTLD_NOW makes unresolved functions fail here and not in the middle of a call.
  library = OrExit(dlopen(path, RTLD_NOW | RTLD_LOCAL));
}

void* FindInLibrary(const char* function) {
  return OrExit(dlsym(library, function));
}

}  // namespace quillrun
}  // namespace wireless_android_camera
