#include "korvane/base/new_process.h"

#include <cstdlib>

#include "gtest/gtest.h"

namespace base {

void RunInNewProcess(const std::function<void()>& test) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [&test] {
    test();
    std::_Exit(testing::Test::HasFailure() ? 1 : 0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

}  // namespace base
