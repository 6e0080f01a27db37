#include "halide_runtime/error_handler.h"

#include <HalideRuntime.h>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Nothing here installs the handler: it is in force wherever pipelines are
// linked.
TEST(ErrorHandlerTest, LogsAndReturns) {
  base::LogCapture log;
  // A caller's context may be of any kind, so it must stay unread.
  void* const context = reinterpret_cast<void*>(1);
  EXPECT_EQ(halide_error_buffer_argument_is_null(context, "luma"),
            halide_error_code_buffer_argument_is_null);
  EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr("luma")));
}

}  // namespace
