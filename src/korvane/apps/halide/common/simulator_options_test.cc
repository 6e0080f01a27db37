#include "korvane/apps/halide/common/simulator_options.h"

#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "base/flags.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"

namespace korvane::halide {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

class SimulatorOptionsTest : public ipu_runtime::FakeHardwareTest {
 protected:
  ~SimulatorOptionsTest() override {
    SetFlagFromText("dump_to_lumbra", "false", kSetFlag);
    unsetenv("TEST_UNDECLARED_OUTPUTS_DIR");
  }

  // What a new device is given beyond what the one before it was.
  std::vector<std::string> Apply(const std::string& text) {
    const size_t num_old = GetDeviceOptions().size();
    ApplySimulatorOptions(text);
    std::vector<std::string> options = GetDeviceOptions();
    options.erase(options.begin(), options.begin() + num_old);
    return options;
  }

 private:
  std::vector<std::string> GetDeviceOptions() {
    ipu_runtime::IpuHardware& hardware =
        ipu_runtime::IpuHardware::GetInstance();
    EXPECT_EQ(hardware.AcquireCounted(), 0);
    EXPECT_EQ(hardware.ReleaseCounted(), 0);
    return fake_.device_options;
  }
};

TEST_F(SimulatorOptionsTest, ReachTheDeviceInTheirOrder) {
  add_simulator_option("first", "");  // After the program's name.
  EXPECT_THAT(Apply("b:1,a:2"), ElementsAre("--b=1", "--a=2"));
  EXPECT_THAT(Apply("a:,:x"), ElementsAre("--a=", "--=x"));
  EXPECT_THAT(Apply(""), IsEmpty());
}

TEST_F(SimulatorOptionsTest, AreAllLeftOutAfterAnError) {
  for (const auto& [text, error] :
       std::vector<std::pair<std::string, std::string>>{
           {"a:1,", "Empty option specified or hanging comma"},
           {"a:1,,b:2", "Empty option specified or hanging comma"},
           {"a:1,b", "Incorrect simulator option formatting: b\nUsage: "},
           {"a:b:c", "Incorrect simulator option formatting: a:b:c\n"}}) {
    const base::LogCapture log;
    EXPECT_THAT(Apply(text), IsEmpty()) << text;
    EXPECT_THAT(log.Errors(), ElementsAre(StartsWith(error)));
  }
}

TEST_F(SimulatorOptionsTest, DumpToTheFolderOfTheTest) {
  SetFlagFromText("dump_to_lumbra", "true", kSetFlag);
  const base::LogCapture log;
  EXPECT_THAT(Apply("a:1"), ElementsAre("--a=1"));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("$TEST_UNDECLARED_OUTPUTS_DIR is not defined, "
                          "--dump_to_lumbra option is ignored"));
  setenv("TEST_UNDECLARED_OUTPUTS_DIR", "/outputs", 1);
  EXPECT_THAT(Apply("dump_path:/here,a:2"),
              ElementsAre("--a=2", "--dump_path=/outputs"));
  EXPECT_THAT(log.Errors(),
              ElementsAre("Cannot specify both --dump_to_lumbra and "
                          "--dump_path options"));
}

}  // namespace
}  // namespace korvane::halide
