/*
 * Exercises the image processor's device interface through Halide's own calls, on fake hardware
 * that can be told to fail. Tests describe images with TestBuffer and set the dirty flags by hand,
 * in place of a pipeline. Halide copies nothing without the matching flag, so setting it is what
 * makes a copy happen at all. Failures are injected by the name of the host API's function, and
 * the tests then check which state the buffers are left in.
 */
#include "ipu_runtime/device_interface.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"

namespace ipu_runtime {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Two dimensions, and a third for planes.
struct TestBuffer {
  // `buffer.dim` points into this object's own vector, so a copy would still refer to the
  // dimensions of its source. Pass it by pointer. A dimension is {min, extent, stride}, with
  // strides in elements: {{0, 20, 1}, {0, 10, 64}} spans 9 * 64 + 20 = 596 elements.
  TestBuffer(int bits, std::vector<halide_dimension_t> dimensions)
      : dim(std::move(dimensions)) {
    buffer.type = halide_type_t(halide_type_uint, static_cast<uint8_t>(bits));
    buffer.dimensions = static_cast<int32_t>(dim.size());
    buffer.dim = dim.data();
  }
  halide_buffer_t* operator->() { return &buffer; }

  std::vector<halide_dimension_t> dim;
  halide_buffer_t buffer = {};
};

class DeviceInterfaceTest : public FakeHardwareTest {
 protected:
  int Malloc(TestBuffer* buffer) {
    return halide_device_malloc(nullptr, &buffer->buffer,
                                halide_ipu_device_interface());
  }
};

TEST_F(DeviceInterfaceTest, SharesMemoryWithTheHost) {
  TestBuffer image(8, {{0, 20, 1}, {0, 10, 64}});
  ASSERT_EQ(halide_device_and_host_malloc(nullptr, &image.buffer,
                                          halide_ipu_device_interface()),
            0);
  EXPECT_TRUE(halide_ipu_is_zero_copy(nullptr, &image.buffer));
  image->host[100] = 7;
  image->set_host_dirty();
  EXPECT_EQ(halide_copy_to_device(nullptr, &image.buffer,
                                  halide_ipu_device_interface()),
            0);
  // Halide refuses to copy a buffer that is dirty on both sides. The copy to the device has
  // cleared the host's flag, so this one may be set now.
  image->set_device_dirty();
  EXPECT_EQ(halide_copy_to_host(nullptr, &image.buffer), 0);
  EXPECT_EQ(image->host[100], 7);
  EXPECT_EQ(halide_device_and_host_free(nullptr, &image.buffer), 0);
  EXPECT_EQ(image->host, nullptr);
}

TEST_F(DeviceInterfaceTest, CopiesMemoryOfTheHostsOwn) {
  std::vector<uint8_t> bytes(640);
  // The values wrap to 0 after 255. Byte 64 + 19 holds 83, which cannot be mistaken for the 99
  // written later.
  std::iota(bytes.begin(), bytes.end(), 0);
  const std::vector<uint8_t> original = bytes;
  TestBuffer image(8, {{0, 20, 1}, {0, 10, 64}});
  image->host = bytes.data();
  image->set_host_dirty();
  // There is no device memory yet, so this call allocates it before it copies.
  ASSERT_EQ(halide_copy_to_device(nullptr, &image.buffer,
                                  halide_ipu_device_interface()),
            0);
  EXPECT_FALSE(halide_ipu_is_zero_copy(nullptr, &image.buffer));
  std::fill(bytes.begin(), bytes.end(), 99);
  image->set_device_dirty();
  ASSERT_EQ(halide_copy_to_host(nullptr, &image.buffer), 0);
  EXPECT_EQ(bytes[64 + 19], original[64 + 19]);
  EXPECT_EQ(bytes[64 + 20], 99);  // No part of the image.
  EXPECT_EQ(halide_device_free(nullptr, &image.buffer), 0);
  EXPECT_EQ(image->host, bytes.data());
}

TEST_F(DeviceInterfaceTest, CopiesInterleavedComponents) {
  // Three pixels of two components in each row, and a gap.
  const std::vector<uint8_t> original = {1, 2, 3, 4, 5,  6,  0,
                                         0, 7, 8, 9, 10, 11, 12};
  std::vector<uint8_t> bytes = original;
  // Pixels are 2 bytes apart, rows 8 and components 1, so the last byte has index 2 * 2 + 1 * 8 +
  // 1 * 1 = 13. The gap holds zeros, as it does after the fill below, so the comparison holds
  // whether or not it is copied.
  TestBuffer image(8, {{0, 3, 2}, {0, 2, 8}, {0, 2, 1}});
  image->host = bytes.data();
  image->set_host_dirty();
  ASSERT_EQ(halide_copy_to_device(nullptr, &image.buffer,
                                  halide_ipu_device_interface()),
            0);
  std::fill(bytes.begin(), bytes.end(), 0);
  image->set_device_dirty();
  ASSERT_EQ(halide_copy_to_host(nullptr, &image.buffer), 0);
  EXPECT_EQ(bytes, original);
  EXPECT_EQ(halide_device_free(nullptr, &image.buffer), 0);
}

TEST_F(DeviceInterfaceTest, CopiesWholeRowsOfPackedPixels) {
  constexpr size_t kSize = 9 * 64 + 20;
  std::vector<uint8_t> bytes(kSize + 64, 7);
  // Ten elements of 2 bytes make 20 bytes a row, and a stride of 32 elements makes 64 bytes. The
  // kSize sevens expected below include the gaps between the rows.
  TestBuffer image(16, {{0, 10, 1}, {0, 10, 32}});
  image->host = bytes.data();
  ASSERT_EQ(Malloc(&image), 0);
  std::vector<uint8_t> shared(bytes.size());
  // Puts the test's own memory where the copy writes to, so that every byte that arrives can be
  // counted.
  FindDeviceHandle(image.buffer)->host_address = shared.data();
  ASSERT_EQ(halide_ipu_set_packed_type(nullptr, &image.buffer, 4), 0);
  // 16 * 10 bits are 160 bits, the same 20 bytes as the 10 elements that were allocated. If the
  // extent still counted elements, a row would take 32 bytes and the copy would end 12 bytes
  // later.
  image->dim[0].extent = 16;  // Pixels of 10 bits.
  image->set_host_dirty();
  EXPECT_EQ(halide_copy_to_device(nullptr, &image.buffer,
                                  halide_ipu_device_interface()),
            0);
  // Not a byte behind the last.
  EXPECT_EQ(std::count(shared.begin(), shared.end(), 7), kSize);
  EXPECT_EQ(shared[kSize - 1], 7);
  // The host's memory is not for it to free.
  const base::LogCapture log;
  EXPECT_NE(halide_device_and_host_free(nullptr, &image.buffer), 0);
  EXPECT_EQ(image->device, 0u);
  EXPECT_EQ(image->host, bytes.data());
}

TEST_F(DeviceInterfaceTest, RefusesWhatHasNoSize) {
  TestBuffer negative(8, {{0, 20, 1}, {0, 10, -64}});
  TestBuffer empty(8, {{0, 0, 1}, {0, 1, 64}});
  const base::LogCapture log;
  EXPECT_EQ(Malloc(&negative), halide_error_code_device_malloc_failed);
  EXPECT_EQ(Malloc(&empty), halide_error_code_device_malloc_failed);
  EXPECT_THAT(log.Errors(),
              ElementsAre(HasSubstr("stride >= 0"), HasSubstr("size > 0")));
}

TEST_F(DeviceInterfaceTest, UndoesWhatItCannotFinish) {
  TestBuffer image(8, {{0, 20, 1}, {0, 10, 64}});
  fake_.FailAlways("ImxCreateDeviceBuffer", IMX_OUT_OF_MEMORY);
  EXPECT_NE(Malloc(&image), 0);
  EXPECT_EQ(fake_.Count("ImxCreateDeviceBuffer"), 2);  // Waits for others.
  fake_.Repair();
  // Now creation works and a later step fails. The buffer that exists by then has to be deleted,
  // which the count of 0 below shows.
  fake_.FailAlways("ImxLockDeviceBuffer", IMX_FAILURE);
  EXPECT_NE(Malloc(&image), 0);
  EXPECT_EQ(image->device, 0u);
  EXPECT_EQ(image->host, nullptr);
  EXPECT_EQ(fake_.num_objects["buffer"], 0);
}

TEST_F(DeviceInterfaceTest, AFailedJobOnlyCostsItsOwnImages) {
  IpuHardware& hardware = IpuHardware::GetInstance();
  hardware.SetAsync(true);
  ASSERT_EQ(hardware.Acquire(), 0);
  TestBuffer lost(8, {{0, 20, 1}, {0, 10, 64}});
  TestBuffer other(8, {{0, 20, 1}, {0, 10, 64}});
  for (TestBuffer* const image : {&lost, &other}) {
    ASSERT_EQ(Malloc(image), 0);
    (*image)->set_device_dirty();
  }
  {
    absl::MutexLock lock(&hardware.pipeline_mutex());
    // Names the buffer of `lost` but not that of `other`, so the failed wait below may cost the
    // first image and must not cost the second.
    hardware.KeepForJobs(nullptr, {}, {FindDeviceHandle(lost.buffer)->buffer});
  }
  fake_.Fail("ImxWaitForQueueEmpty", IMX_FAILURE);
  EXPECT_EQ(halide_copy_to_host(nullptr, &lost.buffer),
            halide_error_code_copy_to_host_failed);
  // The pixels never reached the host. Without the flag, its old bytes would pass for the result.
  EXPECT_TRUE(lost->device_dirty());
  EXPECT_NE(halide_device_sync(nullptr, &lost.buffer), 0);
  EXPECT_EQ(halide_copy_to_host(nullptr, &other.buffer), 0);
  for (TestBuffer* const image : {&lost, &other}) {
    EXPECT_EQ(halide_device_free(nullptr, &image->buffer), 0);
  }
}

// It may take long on a chip that does not answer any more.
TEST_F(DeviceInterfaceTest, AFailedCopyIsTheLastOneThatIsTried) {
  ASSERT_EQ(IpuHardware::GetInstance().Acquire(), 0);
  fake_.FailAlways("ImxCopyDeviceBufferToHostVaddr", IMX_FAILURE);
  for (int i = 0; i < 2; ++i) {
    TestBuffer image(8, {{0, 20, 1}, {0, 10, 64}});
    ASSERT_EQ(Malloc(&image), 0);
    image->set_device_dirty();
    // Both rounds have to report an error, though the count below allows one call: the second copy
    // fails without asking the hardware again.
    EXPECT_NE(halide_copy_to_host(nullptr, &image.buffer), 0);
    EXPECT_EQ(halide_device_free(nullptr, &image.buffer), 0);
  }
  EXPECT_EQ(fake_.Count("ImxCopyDeviceBufferToHostVaddr"), 1);
}

struct CropCase {
  const char* name;
  int bits;
  int packed_type;
  int x, y;
  int64_t offset;  // Or -1 if there is no such crop.
};

// The fixture is a test already, so it takes just the parameter's interface.
// testing::TestWithParam would bring in a second testing::Test.
class CropTest : public DeviceInterfaceTest,
                 public testing::WithParamInterface<CropCase> {};

TEST_P(CropTest, BeginsAtItsFirstPixel) {
  const CropCase& c = GetParam();
  TestBuffer image(c.bits, {{0, 64, 1}, {0, 10, 640}, {0, 2, 6400}});
  ASSERT_EQ(Malloc(&image), 0);
  EXPECT_EQ(halide_ipu_set_packed_type(nullptr, &image.buffer, c.packed_type),
            0);
  TestBuffer part(c.bits, {{c.x, 8, 1}, {c.y, 8, 640}, {0, 1, 6400}});
  const int error = halide_device_crop(nullptr, &image.buffer, &part.buffer);
  // An error is expected exactly when the case has no offset.
  EXPECT_EQ(error != 0, c.offset < 0);
  if (error == 0) {
    EXPECT_EQ(FindDeviceHandle(part.buffer)->offset_in_bytes, c.offset);
    EXPECT_EQ(halide_device_release_crop(nullptr, &part.buffer), 0);
  }
  EXPECT_EQ(halide_device_free(nullptr, &image.buffer), 0);
}

// Offsets are in bytes. "Plain" is 2 * 640 + 1 = 1281, and two bytes per element double that.
// Eight pixels of 10 bits take 10 bytes, behind one row of 640 * 2. Two of them end after 20 bits,
// within a byte, so no crop can begin there. Two pixels of 12 bits end after 3 whole bytes.
INSTANTIATE_TEST_SUITE_P(
    Image, CropTest,
    testing::Values(CropCase{"Plain", 8, 0, 1, 2, 1281},
                    CropCase{"TwoBytes", 16, 0, 1, 2, 2562},
                    CropCase{"TenBits", 16, 1, 8, 1, 10 + 1280},
                    CropCase{"TenBitsWithinGroup", 16, 1, 2, 0, -1},
                    CropCase{"TwelveBits", 16, 2, 2, 0, 3}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(DeviceInterfaceTest, CountsElementsOfPackedRows) {
  // 30 * 10 bits would fit into 19 elements of 16 bits. The 20 expected are what 32 pixels take, a
  // whole number of groups of four pixels in five bytes. 30 * 12 bits are 22.5 elements, rounded
  // up to 23.
  EXPECT_EQ(halide_ipu_get_packed_extent(nullptr, 30, 16, 10), 20u);
  EXPECT_EQ(halide_ipu_get_packed_extent(nullptr, 30, 16, 12), 23u);
  EXPECT_EQ(halide_ipu_get_packed_extent(nullptr, 30, 16, 9), 0u);
}

}  // namespace
}  // namespace ipu_runtime
