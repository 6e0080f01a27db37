/*
 * Runs the allocator on a simulated image processor and driver that several users share. AddUser()
 * makes a HAL for one user, Allocate() clears resources_ and calls the allocator, and IsAllFree()
 * lets a fresh user claim all core units to show that nothing was left behind. The table of cases
 * runs while another user holds a processor and an interrupt; the other tests look at waiting,
 * cleaning up and failed binding. Units go back when a user's HAL is destroyed, so the lifetime of
 * each Hal is part of the test.
 */
#include "korvane/host_sw/api/ipu_resource_allocator.h"

#include <fcntl.h>

#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "absl/time/clock.h"
#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/device_node.h"

namespace imx_internal {
namespace {

using korvane::SimulatedIpu;
using korvane::SimulatedIpuDriver;
using testing::ElementsAre;
using testing::IsEmpty;

// A Tavik image processor with several users.
class IpuResourceAllocatorTest : public testing::Test {
 protected:
  using Hal = std::unique_ptr<imx_hal::HalInterface>;

  IpuResourceAllocatorTest() : setup_(imx_hal::CreateHardwareSetup("")) {
    CHECK(setup_ != nullptr);
  }

  Hal AddUser() {
    Hal hal = setup_->CreateHal();
    CHECK_EQ(hal->Initialize(), 0);
    return hal;
  }

  // The default timeout of 0 keeps the bulk call from waiting, so that a conflict shows at once.
  ImxError Allocate(const Hal& hal, const ImxDeviceDescription& wanted,
                    absl::Duration timeout = absl::ZeroDuration()) {
    // Cleared first, so that ids from an earlier call cannot pass for results of this one.
    resources_ = {};
    return AllocateIpuResources(wanted, timeout, setup_->ipu_description(),
                                hal.get(), &resources_);
  }

  // Whether nobody has anything.
  bool IsAllFree() {
    // Bits for processors 1 to 8, pools 0 to 8 and channels 0 to 15; the call adds interrupts 0 to
    // 23. The user is a temporary, so whatever it gets is free again after the statement.
    constexpr uint64_t kAll[] = {0x1fe, 0x1ff, 0xffff};
    return AddUser()->AllocateBulkResources(kAll[0], kAll[1], kAll[2], 0xffffff,
                                            0) == 0;
  }

  // The driver points to the chip, so the chip is declared first and destroyed last. The setup
  // comes after both and is gone before them.
  SimulatedIpu ipu_{korvane::kTavik};
  SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  std::unique_ptr<imx_hal::IpuHardwareSetup> setup_;
  IpuResources resources_;
};

ImxDeviceDescription Want(ImxResourceDescriptionMode core,
                          ImxResourceDescriptionMode streams) {
  ImxDeviceDescription wanted;
  wanted.core_resource_description_mode = core;
  wanted.io_resource_description_mode = streams;
  return wanted;
}

ImxDeviceDescription WantAll() {
  return Want(IMX_ALL_RESOURCES_DESCRIPTION, IMX_NO_RESOURCES_DESCRIPTION);
}

TEST_F(IpuResourceAllocatorTest, TakesEverythingOrNothing) {
  const Hal user = AddUser();
  ASSERT_EQ(Allocate(user, WantAll()), IMX_SUCCESS);
  EXPECT_THAT(resources_.stencil_processors,
              ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
  EXPECT_THAT(resources_.line_buffer_pools,
              ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8));
  EXPECT_EQ(resources_.dma_channels.size(), 16);
  EXPECT_THAT(resources_.mipi_inputs.streams, IsEmpty());

  const Hal other = AddUser();
  // Processors have interrupts from 16, so that of processor 8 is 16 + 8 - 1 = 23. The allocator
  // must have claimed it along with the processor, while 24 is past them and still free.
  EXPECT_NE(other->AllocateInterrupt(23), 0);  // The last processor's.
  EXPECT_EQ(other->AllocateInterrupt(24), 0);
  // The first user still holds everything, so the bulk call fails and the result stays empty.
  EXPECT_EQ(Allocate(other, WantAll()), IMX_RESOURCE_UNAVAILABLE);
  EXPECT_THAT(resources_.stencil_processors, IsEmpty());
}

// Another chip may clean up more than one user's units.
TEST_F(IpuResourceAllocatorTest, CleansUpOnlyWhatItGot) {
  class CountingHal : public imx_hal::IpuHardwareHal {
   public:
    using IpuHardwareHal::IpuHardwareHal;
    // Only counts and frees nothing, so the units must go back one by one.
    void Cleanup() override { ++num_cleanups; }
    int num_cleanups = 0;
  };
  const Hal other = AddUser();
  // The last of the processors, so that a request for all eight gets seven before it fails.
  ASSERT_EQ(other->AllocateProcessor(8), 0);
  auto* const counting =
      new CountingHal(platform::OpenDeviceNode("/dev/korvane", O_RDWR),
                      &setup_->ipu_description());
  // Owns the HAL from here on; the plain pointer is kept to read the counter.
  const Hal hal(counting);
  // The bulk call is refused as a whole. Nothing was ever claimed, so there must be no cleanup
  // that could hit the other user.
  EXPECT_EQ(Allocate(hal, WantAll()), IMX_RESOURCE_UNAVAILABLE);
  EXPECT_EQ(counting->num_cleanups, 0);
  ImxDeviceDescription wanted =
      Want(IMX_NUMBER_OF_RESOURCES_DESCRIPTION, IMX_NO_RESOURCES_DESCRIPTION);
  // Now processors are claimed one by one. 1 to 7 succeed and 8 is taken, so the seven go back and
  // one cleanup follows.
  wanted.core_counts = {8, 1, 1};
  EXPECT_EQ(Allocate(hal, wanted), IMX_RESOURCE_UNAVAILABLE);
  EXPECT_EQ(counting->num_cleanups, 1);
}

TEST_F(IpuResourceAllocatorTest, WaitsForOthers) {
  Hal other = AddUser();
  ASSERT_EQ(other->AllocateProcessor(4), 0);
  // Destroying the HAL frees processor 4. The main thread leaves the variable alone until the
  // join, as the lambda holds a reference to it.
  std::thread release([&other] {
    // Gives the allocation time to start waiting. If it starts later, it finds the processor free
    // and the test passes as well.
    absl::SleepFor(absl::Milliseconds(20));
    other.reset();
  });
  // The 20 seconds are only a limit; the call returns as soon as the processor is free. The
  // temporary user lives until the end of this statement.
  EXPECT_EQ(Allocate(AddUser(), WantAll(), absl::Seconds(20)), IMX_SUCCESS);
  release.join();
}

// What there is while somebody else has processor 1 and the interrupt of
// processor 3.
struct ResourceCase {
  const char* name;
  ImxResourceDescriptionMode core, streams;
  // With counts, only the first element of each is read, so none of the three may be empty then.
  std::vector<int32_t> processors, pools, channels;  // Counts or ids.
  // Counts by interface, or ids of streams, depending on the mode.
  std::vector<int32_t> inputs, outputs;
  ImxError error;
  // In the order of IpuResources: processors, pools and core channels, then streams and their
  // channels for inputs and for outputs.
  IpuResources expected;
};

// Each case gets a fixture of its own, and with it a new chip and driver.
class ResourceCaseTest : public IpuResourceAllocatorTest,
                         public testing::WithParamInterface<ResourceCase> {};

// The list only points to the numbers, so the vector has to outlive it. The cast is needed because
// the field is a pointer to non-const.
ImxNumberList List(const std::vector<int32_t>& numbers) {
  return {const_cast<int32_t*>(numbers.data()),
          static_cast<int32_t>(numbers.size())};
}

TEST_P(ResourceCaseTest, GivesWhatIsFree) {
  const ResourceCase& c = GetParam();
  ImxDeviceDescription wanted = Want(c.core, c.streams);
  if (c.core == IMX_NUMBER_OF_RESOURCES_DESCRIPTION) {
    wanted.core_counts = {c.processors[0], c.pools[0], c.channels[0]};
  } else {
    wanted.core_ids = {List(c.processors), List(c.pools), List(c.channels)};
  }
  wanted.mipi_inputs = List(c.inputs);
  wanted.mipi_outputs = List(c.outputs);

  Hal other = AddUser();
  ASSERT_EQ(other->AllocateProcessor(1), 0);
  // Processor 3 itself stays free, but it cannot be had without this interrupt: 16 + 3 - 1 = 18.
  ASSERT_EQ(other->AllocateInterrupt(16 + 2), 0);
  Hal user = AddUser();
  // Ids, interfaces or pairs of modes that the chip does not offer are invalid arguments. Units
  // that exist but are taken, or too few, are unavailable.
  EXPECT_EQ(Allocate(user, wanted), c.error);
  EXPECT_EQ(resources_.stencil_processors, c.expected.stencil_processors);
  EXPECT_EQ(resources_.line_buffer_pools, c.expected.line_buffer_pools);
  EXPECT_EQ(resources_.dma_channels, c.expected.dma_channels);
  EXPECT_EQ(resources_.mipi_inputs.streams, c.expected.mipi_inputs.streams);
  EXPECT_EQ(resources_.mipi_inputs.dma_channels,
            c.expected.mipi_inputs.dma_channels);
  EXPECT_EQ(resources_.mipi_outputs.streams, c.expected.mipi_outputs.streams);
  EXPECT_EQ(resources_.mipi_outputs.dma_channels,
            c.expected.mipi_outputs.dma_channels);

  // The other user has to go before the check, as its units would count as taken. The user under
  // test is still there, so a pass shows that the allocator gave the units back and not the end of
  // the HAL.
  other.reset();
  // After a success the user rightly holds its units, so only failures are checked.
  EXPECT_TRUE(c.error == IMX_SUCCESS || IsAllFree());
}

constexpr ImxResourceDescriptionMode
    kNone = IMX_NO_RESOURCES_DESCRIPTION,
    kAll = IMX_ALL_RESOURCES_DESCRIPTION,
    kNumber = IMX_NUMBER_OF_RESOURCES_DESCRIPTION,
    kSpecific = IMX_SPECIFIC_RESOURCES_DESCRIPTION,
    kImmediate = IMX_ALL_RESOURCES_IMMEDIATE_DESCRIPTION;

// Processors 1 and 3 cannot be had, so "Numbers" gets 2 and 4, and "TooMany" finds six where it
// wants seven. Inputs have four streams by interface: in "NumbersAndStreams" the counts {1, 2}
// give stream 0 and then 4 and 5, whose channels have the same numbers. Channel 0 is gone by then,
// so the core gets 1 and 2. In "TooManyStreams" five are wanted of four. In "WhateverIsFree"
// twelve inputs and two outputs use channels 0 to 11, 14 and 15, which leaves 12 and 13.
INSTANTIATE_TEST_SUITE_P(
    IpuResourceAllocator, ResourceCaseTest,
    testing::Values(ResourceCase{"Numbers",
                                 kNumber,
                                 kNone,
                                 {2},
                                 {1},
                                 {3},
                                 {},
                                 {},
                                 IMX_SUCCESS,
                                 {{2, 4}, {0}, {0, 1, 2}, {}, {}}},
                    ResourceCase{
                        "NumbersAndStreams",
                        kNumber,
                        kNumber,
                        {1},
                        {0},
                        {2},
                        {1, 2},
                        {1},
                        IMX_SUCCESS,
                        {{2}, {}, {1, 2}, {{0, 4, 5}, {0, 4, 5}}, {{0}, {14}}}},
                    ResourceCase{"TooMany",
                                 kNumber,
                                 kNumber,
                                 {7},
                                 {1},
                                 {1},
                                 {1},
                                 {},
                                 IMX_RESOURCE_UNAVAILABLE,
                                 {}},
                    ResourceCase{"TooManyStreams",
                                 kNone,
                                 kNumber,
                                 {},
                                 {},
                                 {},
                                 {1, 5},
                                 {},
                                 IMX_RESOURCE_UNAVAILABLE,
                                 {}},
                    ResourceCase{"OnlyStreams",
                                 kNone,
                                 kSpecific,
                                 {},
                                 {},
                                 {},
                                 {6},
                                 {1},
                                 IMX_SUCCESS,
                                 {{}, {}, {}, {{6}, {6}}, {{1}, {15}}}},
                    ResourceCase{"WhateverIsFree",
                                 kImmediate,
                                 kAll,
                                 {},
                                 {},
                                 {},
                                 {},
                                 {},
                                 IMX_SUCCESS,
                                 {{2, 4, 5, 6, 7, 8},
                                  {0, 1, 2, 3, 4, 5, 6, 7, 8},
                                  {12, 13},
                                  {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11},
                                   {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}},
                                  {{0, 1}, {14, 15}}}},
                    ResourceCase{"Ids",
                                 kSpecific,
                                 kNone,
                                 {5, 2},
                                 {8},
                                 {15},
                                 {},
                                 {},
                                 IMX_SUCCESS,
                                 {{5, 2}, {8}, {15}, {}, {}}},
                    ResourceCase{"TakenId",
                                 kSpecific,
                                 kNone,
                                 {5, 3},
                                 {8},
                                 {15},
                                 {},
                                 {},
                                 IMX_RESOURCE_UNAVAILABLE,
                                 {}},
                    ResourceCase{"ChannelOfAStream",
                                 kSpecific,
                                 kSpecific,
                                 {},
                                 {},
                                 {6},
                                 {6},
                                 {},
                                 IMX_RESOURCE_UNAVAILABLE,
                                 {}},
                    ResourceCase{"ProcessorZero",
                                 kSpecific,
                                 kNone,
                                 {0},
                                 {},
                                 {},
                                 {},
                                 {},
                                 IMX_INVALID_ARGUMENT,
                                 {}},
                    ResourceCase{"TwiceTheSame",
                                 kSpecific,
                                 kNone,
                                 {2, 2},
                                 {},
                                 {},
                                 {},
                                 {},
                                 IMX_INVALID_ARGUMENT,
                                 {}},
                    ResourceCase{"NoSuchStream",
                                 kNone,
                                 kSpecific,
                                 {},
                                 {},
                                 {},
                                 {12},
                                 {},
                                 IMX_INVALID_ARGUMENT,
                                 {}},
                    ResourceCase{"NoSuchInterface",
                                 kNone,
                                 kNumber,
                                 {},
                                 {},
                                 {},
                                 {0, 0, 0, 1},
                                 {},
                                 IMX_INVALID_ARGUMENT,
                                 {}},
                    ResourceCase{"NoSuchPair",
                                 kAll,
                                 kAll,
                                 {},
                                 {},
                                 {},
                                 {},
                                 {},
                                 IMX_INVALID_ARGUMENT,
                                 {}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(IpuResourceAllocatorTest, GivesEverythingBackIfInterruptsCannotBeBound) {
  constexpr uint32_t kBindMipiOutputInterrupt = 0x40087038;
  driver_.Fail(kBindMipiOutputInterrupt, EIO);
  const Hal user = AddUser();
  // Inputs are claimed before outputs, so their interrupts are already bound when the first output
  // fails. Giving back has to cope with claims that are bound and others that are not.
  EXPECT_EQ(Allocate(user, Want(kImmediate, kAll)), IMX_FAILURE);
  // The user still exists, so the units must have come back through the allocator.
  EXPECT_TRUE(IsAllFree());
}

}  // namespace
}  // namespace imx_internal
