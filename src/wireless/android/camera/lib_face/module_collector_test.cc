#include "wireless/android/camera/lib_face/module_collector.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

TEST(ModuleCollectorTest, KeepsTheFirstModuleOfAName) {
  const char first[] = "first", second[] = "second";
  ModuleCollector collector;
  EXPECT_TRUE(collector.Add("detector", first, 5));
  EXPECT_FALSE(collector.Add("detector", second, 6));

  const void* data = nullptr;
  size_t size = 0;
  ASSERT_TRUE(collector.Get("detector", &data, &size));
  EXPECT_EQ(data, first);
  EXPECT_EQ(size, 5u);
  EXPECT_FALSE(collector.Get("landmarker", &data, &size));
  EXPECT_EQ(data, first);
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
