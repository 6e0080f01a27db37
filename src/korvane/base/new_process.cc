#include "korvane/base/new_process.h"

#include <cstdlib>
#include <iostream>

#include "gtest/gtest.h"

namespace base {

void RunInNewProcess(const std::function<void()>& test) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [&test] {
    test();
    // Of this process, only standard error is shown, and nobody prints these.
    const auto* const result =
        testing::UnitTest::GetInstance()->current_test_info()->result();
    for (int i = 0; i < result->total_part_count(); ++i) {
      std::cerr << result->GetTestPartResult(i);
    }
    std::_Exit(testing::Test::HasFailure() ? 1 : 0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

}  // namespace base
