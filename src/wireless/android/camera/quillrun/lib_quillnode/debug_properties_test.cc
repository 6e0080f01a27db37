/*
 * Exchanges values with two fields through their property names and checks the fields, the buffers
 * and the warnings. The refusals matter as much as the successes: they must leave both sides
 * unchanged.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/debug_properties.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::kInt32Code;
using common::kUint32Code;
using common::kUint8Code;
using testing::ElementsAre;
using testing::IsEmpty;

struct Fields {
  uint8_t debug = 1;
  // Lies in the byte right after `debug`, where a copy of more than one byte would show.
  uint8_t next_to_it = 2;
  int32_t delay = 3;
};

class DebugPropertiesTest : public testing::Test {
 protected:
  // Declared before the properties, which keep pointers into it, and so destroyed after them.
  Fields fields_;
  const DebugProperties properties_ = {{"node.debug", &fields_.debug},
                                       {"node.delay", &fields_.delay}};
};

TEST_F(DebugPropertiesTest, ExchangesOneValueWithTheField) {
  const base::LogCapture log;
  // Two values are at hand but the count is 1, so the 8 must not reach next_to_it. Likewise the
  // second element of `received` has to stay 0.
  const uint8_t sent[] = {7, 8};
  EXPECT_TRUE(properties_.Set("node.debug", kUint8Code, 1, sent));
  EXPECT_EQ(fields_.debug, 7);
  EXPECT_EQ(fields_.next_to_it, 2);
  int32_t received[] = {0, 0};
  EXPECT_TRUE(properties_.Get("node.delay", kInt32Code, 1, received));
  EXPECT_THAT(received, ElementsAre(3, 0));
  EXPECT_THAT(log.Warnings(), IsEmpty());
}

TEST_F(DebugPropertiesTest, RefusesWhatTheFieldCannotHold) {
  const base::LogCapture log;
  uint32_t data[] = {7, 8};
  // An unsigned value has the same 4 bytes but another type code. The code decides, not the size.
  EXPECT_FALSE(properties_.Set("node.delay", kUint32Code, 1, data));
  // Only a count of exactly 1 is accepted, so 2 is refused here and 0 in the next call.
  EXPECT_FALSE(properties_.Set("node.delay", kInt32Code, 2, data));
  EXPECT_FALSE(properties_.Get("node.delay", kInt32Code, 0, data));
  EXPECT_FALSE(properties_.Get("node.Delay", kInt32Code, 1, data));
  EXPECT_EQ(fields_.delay, 3);
  EXPECT_THAT(data, ElementsAre(7, 8));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("data type or data size mismatch for node.delay",
                          "data type or data size mismatch for node.delay",
                          "data type or data size mismatch for node.delay",
                          "Node does not have property node.Delay"));
  EXPECT_TRUE(properties_.Has("node.delay"));
  EXPECT_FALSE(properties_.Has("node.Delay"));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
