#include "korvane/apps/halide/common/ipu_path.h"

#include <set>
#include <string>
#include <vector>

#include "base/flags.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "platform/device_node.h"

namespace korvane::halide {
namespace {

using testing::ElementsAre;

constexpr char kClient[] = "/dev/tavikcomm-client";
constexpr char kDebugFolder[] = "/sys/kernel/debug/mirlox";
constexpr char kServer[] = "/dev/tavikcomm-server";

class FakeNodes : public platform::DeviceNodes {
 public:
  explicit FakeNodes(const std::set<std::string>& present) : present(present) {
    platform::SetDeviceNodes(this);
  }
  ~FakeNodes() override { platform::SetDeviceNodes(nullptr); }

  bool Exists(const char* path) override {
    asked.push_back(path);
    return present.count(path) > 0;
  }

  std::set<std::string> present;
  std::vector<std::string> asked;
};

void ForceIpuPath(const char* value) {
  SetFlagFromText("force_ipu_path", value, kSetFlag);
}

// Decisions last as long as their process.
TEST(IpuPathTest, IsOpenWithoutACompanionChip) {
  base::RunInNewProcess([] {
    FakeNodes nodes({});
    EXPECT_TRUE(IpuPathAllowed(false));
    EXPECT_THAT(nodes.asked, ElementsAre(kClient, kDebugFolder, kServer));
    nodes.present = {kClient};
    EXPECT_TRUE(IpuPathAllowed(true));
    EXPECT_EQ(nodes.asked.size(), 3u);
  });
}

TEST(IpuPathTest, IsClosedByEachSignOfACompanionChip) {
  for (const char* const path : {kClient, kDebugFolder, kServer}) {
    SCOPED_TRACE(path);
    base::RunInNewProcess([path] {
      const FakeNodes nodes({path});
      EXPECT_FALSE(IpuPathAllowed(false));
      EXPECT_EQ(nodes.asked.back(), path);
    });
  }
}

TEST(IpuPathTest, FollowsItsFlagWhenRefreshed) {
  base::RunInNewProcess([] {
    const FakeNodes nodes({kClient});
    EXPECT_FALSE(IpuPathAllowed(false));
    ForceIpuPath("true");
    EXPECT_FALSE(IpuPathAllowed(false));
    EXPECT_TRUE(IpuPathAllowed(true));
    ForceIpuPath("false");
    EXPECT_TRUE(IpuPathAllowed(false));
    EXPECT_FALSE(IpuPathAllowed(true));
    EXPECT_THAT(nodes.asked, ElementsAre(kClient));
  });
}

}  // namespace
}  // namespace korvane::halide
