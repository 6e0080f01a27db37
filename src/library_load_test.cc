// Loads the finished library as a phone's camera host does. Links none of its
// units, and stands in for the phone's log.

#include <dirent.h>
#include <dlfcn.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

std::vector<std::string>& Lines() {
  static std::vector<std::string>* const lines = new std::vector<std::string>;
  return *lines;
}

int CountThreads() {
  DIR* const tasks = opendir("/proc/self/task");
  int count = 0;
  while (const dirent* const entry = readdir(tasks)) {
    if (entry->d_name[0] != '.') ++count;
  }
  closedir(tasks);
  return count;
}

}  // namespace

extern "C" int __android_log_write(int priority, const char* tag,
                                   const char* text) {
  Lines().push_back(std::to_string(priority) + " " + tag + " " + text);
  return 1;
}

namespace {

TEST(LibraryLoadTest, LeavesOneWarningAndNoThread) {
  const int threads = CountThreads();
  ASSERT_NE(dlopen(QUILL_LIBRARY, RTLD_NOW | RTLD_LOCAL), nullptr) << dlerror();
  EXPECT_EQ(CountThreads(), threads);
  EXPECT_THAT(Lines(),
              testing::ElementsAre(testing::MatchesRegex(
                  "5 native flags.cc:[0-9]+ Ignoring RegisterValidateFunction"
                  "\\(\\) for flag pointer 0x[0-9a-f]+: no flag found at that "
                  "address\n")));
}

void UseLibraryForAWhile() {
  void* const library = dlopen(QUILL_LIBRARY, RTLD_NOW | RTLD_LOCAL);
  if (library == nullptr || dlclose(library) != 0) _exit(1);
}

// The library frees a thread's storage when the thread ends.
TEST(LibraryLoadDeathTest, ThreadMayOutliveTheHostsUseOfTheLibrary) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  const auto use_in_thread = [] {
    std::thread(&UseLibraryForAWhile).join();
    _exit(0);
  };
  EXPECT_EXIT(use_in_thread(), testing::ExitedWithCode(0), "");
}

}  // namespace
