/*
 * Tests a pool of three images of vector RAM with a simulated chip. The tests acquire images,
 * write one component, commit and release them, and tell from the pointers which image the pool
 * has chosen. Commit takes the address of the pointer because it may replace the image with an
 * equal one, so what counts afterwards is the pointer's new value.
 */
#include "korvane/host_sw/api/vector_ram_pool.h"

#include <fcntl.h>

#include <thread>

#include "gtest/gtest.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/device_node.h"

namespace imx_internal {
namespace {

class VectorRamPoolTest : public testing::Test {
 protected:
  // An image with this value in one place.
  VectorRamImage* AcquireWith(int64_t value) {
    VectorRamImage* const image = pool_->Acquire(absl::ZeroDuration());
    if (image != nullptr) {
      image->GetHostDescription().WriteComponent(3, 3, 3, value);
    }
    return image;
  }

  // Built in this order and destroyed in reverse: the driver needs the chip, the HAL opens the
  // path that the driver was given, and the pool comes from the allocator.
  korvane::SimulatedIpu ipu_{korvane::kTavik};
  korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  imx_hal::IpuHardwareHal hal_{platform::OpenDeviceNode("/dev/korvane", O_RDWR),
                               &ipu_.description()};
  const std::unique_ptr<MemoryAllocator> allocator_ =
      MemoryAllocator::CreateForHeap();
  const std::unique_ptr<VectorRamPool> pool_ =
      VectorRamPool::Create(*allocator_, ipu_.description().stp_desc, 3);
};

TEST_F(VectorRamPoolTest, EqualImagesAreShared) {
  VectorRamImage* const first = AcquireWith(7);
  VectorRamImage* image = first;
  ASSERT_EQ(pool_->Commit(&image, &hal_), IMX_SUCCESS);
  EXPECT_EQ(image, first);
  VectorRamImage* second = AcquireWith(7);
  ASSERT_NE(second, first);
  ASSERT_EQ(pool_->Commit(&second, &hal_), IMX_SUCCESS);
  EXPECT_EQ(second, first);
  VectorRamImage* third = AcquireWith(8);
  ASSERT_EQ(pool_->Commit(&third, &hal_), IMX_SUCCESS);
  EXPECT_NE(third, first);

  // Both users have to release it.
  pool_->Release(first);
  // One user is left for first and one for third, so of three images just the one that the second
  // Commit gave up is free: one call succeeds and the next gets null.
  EXPECT_NE(AcquireWith(0), nullptr);
  EXPECT_EQ(AcquireWith(0), nullptr);
  pool_->Release(first);
  EXPECT_EQ(AcquireWith(0), first);
}

TEST_F(VectorRamPoolTest, FreeImagesKeepTheirContent) {
  VectorRamImage* const first = AcquireWith(7);
  VectorRamImage* const second = AcquireWith(8);
  for (VectorRamImage* image : {first, second}) {
    ASSERT_EQ(pool_->Commit(&image, &hal_), IMX_SUCCESS);
    pool_->Release(image);
  }
  // The one that was freed last comes first.
  VectorRamImage* image = AcquireWith(7);
  // It held 8 and is overwritten with 7. Commit then finds 7 in first, which is free but
  // unchanged, and takes that, so second is free again for the last call.
  ASSERT_EQ(image, second);
  ASSERT_EQ(pool_->Commit(&image, &hal_), IMX_SUCCESS);
  EXPECT_EQ(image, first);
  EXPECT_EQ(AcquireWith(0), second);
}

TEST_F(VectorRamPoolTest, WaitsForOtherJobs) {
  VectorRamImage* const images[] = {AcquireWith(1), AcquireWith(2),
                                    AcquireWith(3)};
  EXPECT_EQ(pool_->Acquire(absl::Milliseconds(1)), nullptr);
  std::thread other([&] { pool_->Release(images[1]); });
  VectorRamImage* const image = pool_->Acquire(absl::Seconds(20));
  EXPECT_EQ(image, images[1]);
  // The image held 2 before its release, so this shows that Acquire hands out zeros and not old
  // content.
  EXPECT_EQ(image->GetHostDescription().ReadComponent(3, 3, 3), 0);
  other.join();
}

}  // namespace
}  // namespace imx_internal
