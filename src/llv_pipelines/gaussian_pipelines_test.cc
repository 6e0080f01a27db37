/*
 * Runs the entries of the three pipeline tables through a shared set of parameterised tests, then
 * pins down single values and messages in tests of their own. Pipeline hides whether an entry is a
 * scaler or a filter, so GaussianTest can call either with two images. Picture supplies noise that
 * depends on coordinates and Output a region filled with 77; the tests then compare checksums,
 * pixels, error codes or the region that a bounds query reports. The memory test replaces Halide's
 * process-wide allocator and must put the old one back.
 */
#include "llv_pipelines/gaussian_pipelines.h"

#include <HalideBuffer.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "llv_pipelines/test_util.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;
using testing::ElementsAre;
using testing::HasSubstr;

// A pipeline with everything but its images.
struct Pipeline {
  const char* name;
  // Either this or filter is set, and the other is null.
  GaussianScaler scaler;
  GaussianFilter filter;
  // Read for filters alone.
  bool apply_box_filter;
  uint32_t checksum;  // Of the picture in GaussianTest.

  // Takes plain pointers, so that tests can also pass null or a spoiled description. A Buffer
  // converts to one by itself.
  int operator()(halide_buffer_t* input, halide_buffer_t* output) const {
    return scaler != nullptr ? scaler(nullptr, input, output)
                             : filter(nullptr, input, apply_box_filter, output);
  }
};

const std::vector<Pipeline>& Pipelines() {
  const auto& down = kGaussianDownsamplers;
  const auto& up = kGaussianUpsamplers;
  const auto& filter = kGaussianFilters;
  // The checksums hold for the noise, regions and rounding in use now. Changing the minima in
  // Picture or Output, or the sizes in the checksum test, changes them too.
  static const auto* const pipelines = new std::vector<Pipeline>{
      {"Down1", down[0], nullptr, false, 0xd450acf4},
      {"Down2", down[1], nullptr, false, 0x685df558},
      {"Up1", up[0], nullptr, false, 0xdbdf3e73},
      {"Up2", up[1], nullptr, false, 0xc6fe7a45},
      {"Filter1", nullptr, filter[0], false, 0x4ace34ca},
      {"Filter2", nullptr, filter[1], false, 0x17be06f8},
      {"Filter3", nullptr, filter[2], false, 0xa1233cf0},
      {"Filter4", nullptr, filter[3], false, 0xaeec92f0},
      {"Filter1Box", nullptr, filter[0], true, 0x43e5ffd8},
      {"Filter2Box", nullptr, filter[1], true, 0xcbe0d0df},
      {"Filter3Box", nullptr, filter[2], true, 0xa888ce5b},
      {"Filter4Box", nullptr, filter[3], true, 0xb777f98d}};
  return *pipelines;
}

class GaussianTest : public testing::TestWithParam<Pipeline> {
 protected:
  static Buffer<uint8_t> Picture(Buffer<uint8_t> image) {
    // A 40x30 picture with two channels then covers x from 3 to 42, y from -5 to 24 and channels 1
    // and 2.
    image.set_min(3, -5, 1);
    image.for_each_element(
        [&](int x, int y, int c) { image(x, y, c) = NoisePixel(x, y, c); });
    return image;
  }

  // Reaches beyond the picture on every side, channels included.
  static Buffer<uint8_t> Output(Buffer<uint8_t> image) {
    image.set_min(-7, -9, 0);
    // Tests of failing calls look for this value to see that no pixel was written.
    image.fill(77);
    return image;
  }

  const Pipeline& run_ = GetParam();
};

INSTANTIATE_TEST_SUITE_P(Gaussian, GaussianTest, testing::ValuesIn(Pipelines()),
                         [](const auto& info) {
                           // GoogleTest wants unique names of letters and digits here, which the
                           // name of a new entry must respect.
                           return std::string(info.param.name);
                         });

TEST_P(GaussianTest, GivesTheSamePixelsForAnyLayoutAndThreadCount) {
  ForEachThreadCount([&] {
    Buffer<uint8_t> planar = Output(Buffer<uint8_t>(37, 33, 4));
    ASSERT_EQ(run_(Picture(Buffer<uint8_t>(40, 30, 2)), planar), 0);
    EXPECT_EQ(Checksum(planar), run_.checksum);

    // Samples of a row are now 4 bytes apart, and 2 in the input, so the pipeline takes its
    // general path and not the one for a stride of 1. The checksum must still be the same.
    Buffer<uint8_t> interleaved =
        Output(Buffer<uint8_t>::make_interleaved(37, 33, 4));
    ASSERT_EQ(run_(Picture(Buffer<uint8_t>::make_interleaved(40, 30, 2)),
                   interleaved),
              0);
    EXPECT_EQ(Checksum(interleaved), run_.checksum);
  });
}

// Computes a small part in two steps, first asking which input it needs and then giving it just
// that. The pixels must equal those of a large output made from the full picture.
TEST_P(GaussianTest, AnyPartNeedsOnlyTheInputItAsksFor) {
  Buffer<uint8_t> picture = Picture(Buffer<uint8_t>(300, 250, 2));
  Buffer<uint8_t> whole = Output(Buffer<uint8_t>(120, 120, 3));
  ASSERT_EQ(run_(picture, whole), 0);

  struct Size {
    int width, height;
  };
  // Sizes lie around the pipeline's 16 lanes and 16 rows per task: 17 is one more than a vector,
  // 33 rows are one more than two strips. The empty size compares no pixels, so its return codes
  // alone count.
  for (const Size size : {Size{1, 1}, Size{17, 2}, Size{0, 9}, Size{65, 33}}) {
    SCOPED_TRACE(testing::Message() << size.width << "x" << size.height);
    Buffer<uint8_t> part = Output(Buffer<uint8_t>(120, 120, 3));
    part.crop(0, 20, size.width);
    part.crop(1, 31, size.height);
    part.crop(2, 1, 1);

    // An input without memory makes the call a bounds query, which overwrites the query's region
    // with the needed one. It must start with the picture's region, because the answer depends on
    // where edges begin to repeat.
    Buffer<uint8_t> query(nullptr, 300, 250, 2);
    query.set_min(3, -5, 1);
    ASSERT_EQ(run_(query, part), 0);
    Buffer<uint8_t> needed = picture;
    for (int d = 0; d < 3; ++d) {
      needed.crop(d, query.dim(d).min(), query.dim(d).extent());
    }
    // The pipeline takes the edges of this cropped copy for those of the image. Had the query
    // asked for too little, repeated pixels would replace real ones and the comparison below would
    // fail.
    ASSERT_EQ(run_(needed.copy(), part), 0);
    part.for_each_element([&](int x, int y, int c) {
      ASSERT_EQ(part(x, y, c), whole(x, y, c)) << x << ", " << y;
    });
  }
}

// Counts what the pipelines hold and refuses one request.
std::atomic<int> allocations, held;
// Index, from 0, of the nonempty request to refuse. It is a global because Halide takes plain
// function pointers, which cannot capture anything.
int refused_allocation;
constexpr size_t kAlignment = 128;

// Refuses the first request, then the second and so on, until a run needs fewer requests than that
// and succeeds. Each failure point of the pipeline is thus tried once.
TEST_P(GaussianTest, LeavesTheOutputAloneAndNothingBehindWithoutMemory) {
  Buffer<uint8_t> picture = Picture(Buffer<uint8_t>(40, 30, 2));
  const halide_malloc_t old_malloc =
      halide_set_custom_malloc([](void*, size_t size) -> void* {
        // Empty requests stand for what this run does without.
        if (size > 0 && allocations++ == refused_allocation) return nullptr;
        ++held;
        // aligned_alloc wants a multiple of the alignment. 100 bytes become 128, and 128 become
        // 256.
        return std::aligned_alloc(kAlignment,
                                  (size / kAlignment + 1) * kAlignment);
      });
  const halide_free_t old_free =
      halide_set_custom_free([](void*, void* memory) {
        --held;
        std::free(memory);
      });
  for (refused_allocation = 0;; ++refused_allocation) {
    Buffer<uint8_t> output = Output(Buffer<uint8_t>(33, 17, 1));
    // Counting starts anew for each run, or refused_allocation would not name a request of this
    // run.
    allocations = 0;
    const int result = run_(picture, output);
    EXPECT_EQ(held, 0);
    if (result == 0) break;
    ASSERT_EQ(result, halide_error_code_out_of_memory);
    EXPECT_TRUE(output.all_equal(77));
  }
  // Without a single failure, the pipeline would have asked this allocator for nothing and the
  // loop would have shown nothing.
  EXPECT_GT(refused_allocation, 0);
  halide_set_custom_malloc(old_malloc);
  halide_set_custom_free(old_free);
}

// What a caller says about a picture, apart from the picture.
struct Description : halide_buffer_t {
  explicit Description(const Buffer<uint8_t>& picture)
      : halide_buffer_t(*picture.raw_buffer()) {
    // The copied header still points to the picture's own dimensions. They must be copied before
    // dim is redirected; afterwards a test can spoil them without touching the picture. Copying a
    // Description would leave dim pointing into the old one.
    std::copy_n(dim, 3, dimension_storage);
    dim = dimension_storage;
  }
  halide_dimension_t dimension_storage[3];
};

// One way to spoil a call, with the error code that it must give.
struct BadArgument {
  const char* name;
  void (*spoil)(halide_buffer_t* input, halide_buffer_t* output);
  int code;
};

TEST_P(GaussianTest, RefusesBadImages) {
  const BadArgument cases[] = {
      {"output type",
       [](auto, auto output) { output->type = halide_type_of<int8_t>(); },
       halide_error_code_bad_type},
      {"input type",
       [](auto input, auto) { input->type = halide_type_of<uint16_t>(); },
       halide_error_code_bad_type},
      {"output dimensions", [](auto, auto output) { output->dimensions = 2; },
       halide_error_code_bad_dimensions},
      {"input dimensions", [](auto input, auto) { input->dimensions = 2; },
       halide_error_code_bad_dimensions},
      {"negative output", [](auto, auto output) { output->dim[1].extent = -1; },
       halide_error_code_buffer_extents_negative},
      {"empty input", [](auto input, auto) { input->dim[0].extent = 0; },
       halide_error_code_access_out_of_bounds},
      {"negative input", [](auto input, auto) { input->dim[1].extent = -3; },
       halide_error_code_access_out_of_bounds},
      {"large stride",
       [](auto, auto output) { output->dim[0].stride = 1 << 30; },
       halide_error_code_buffer_allocation_too_large},
      {"large extents",
       [](auto, auto output) {
         // 65536 * 65536 pixels exceed 31 bits, while strides of 0 keep the addresses close
         // together, so that the extents are what is refused.
         output->dim[0] = {0, 65536, 0};
         output->dim[1] = {0, 65536, 0};
       },
       halide_error_code_buffer_extents_too_large},
      {"output only on a device",
       [](auto, auto output) {
         // Without the device handle, a null host would turn the call into a bounds query, which
         // is no error.
         output->host = nullptr;
         output->device = 1;
       },
       halide_error_code_host_is_null},
      {"input only on a device",
       [](auto input, auto) {
         input->host = nullptr;
         input->device = 1;
       },
       halide_error_code_host_is_null}};
  Buffer<uint8_t> picture = Picture(Buffer<uint8_t>(40, 30, 2));
  Buffer<uint8_t> output = Output(Buffer<uint8_t>(37, 33, 4));
  for (const BadArgument& c : cases) {
    SCOPED_TRACE(c.name);
    // Both descriptions are made anew for each case but share the pixels of picture and output, so
    // a stray write would show in output.
    Description input(picture), f1(output);
    c.spoil(&input, &f1);
    EXPECT_EQ(run_(&input, &f1), c.code);
    EXPECT_TRUE(output.all_equal(77));
  }
  EXPECT_EQ(run_(nullptr, output), halide_error_code_buffer_argument_is_null);
  EXPECT_EQ(run_(picture, nullptr), halide_error_code_buffer_argument_is_null);
}

TEST(GaussianErrorTest, CallsImagesAndStagesByTheirNames) {
  uint8_t pixel = 0;
  Buffer<uint8_t> input(&pixel, 1, 1, 1);
  Buffer<int8_t> wrong_type(1, 1, 1);
  // Stages are at least a vector wide: too much for a column as high as this.
  const halide_dimension_t column[] = {{0, 1, 0}, {0, 300000000, 0}, {0, 1, 0}};
  // With strides of 0, the single pixel stands for all 300000000 rows.
  Buffer<uint8_t> high(&pixel, 3, column);

  // Must exist before the calls. Their order is that of the expected messages.
  base::LogCapture log;
  kGaussianDownsamplers[0](nullptr, input, wrong_type);
  kGaussianDownsamplers[0](nullptr, input, high);
  kGaussianUpsamplers[0](nullptr, input, high);
  kGaussianFilters[0](nullptr, input, true, high);
  kGaussianFilters[1](nullptr, input, false, high);
  // 16 lanes times 300000000 rows give the 4800000000 of f4. In the two-level filter the plain
  // chain numbers its stages from 4 * 2 + 5 = 13, so its first full stage is f14.
  EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr("Output buffer f1 has type"),
                                        HasSubstr("buffer f4 is 4800000000,"),
                                        HasSubstr("buffer f2 is 9300000000,"),
                                        HasSubstr("buffer f4 is "),
                                        HasSubstr("buffer f14 is ")));
}

// An output sample x reads 2x to 2x + 2, so columns 23 to 31 need 46 to 64 and row 40 needs 80 to
// 82. Nine columns are less than a vector, but the spare lanes must not widen the request.
TEST(GaussianDownsamplerTest, AsksForNoMoreThanANarrowPartNeeds) {
  Buffer<uint8_t> output(nullptr, 9, 1, 1), input(nullptr, 100, 100, 1);
  output.set_min(23, 40, 0);
  ASSERT_EQ(kGaussianDownsamplers[0](nullptr, input, output), 0);
  EXPECT_EQ(input.dim(0).min(), 46);
  EXPECT_EQ(input.dim(0).max(), 64);
  EXPECT_EQ(input.dim(1).min(), 80);
  EXPECT_EQ(input.dim(1).max(), 82);
}

// The pixels of one row of a one-channel image.
std::vector<int> Row(const Buffer<uint8_t>& image, int y) {
  std::vector<int> row;
  for (int x = 0; x < image.width(); ++x) row.push_back(image(x, y, 0));
  return row;
}

TEST(GaussianUpsamplerTest, InterpolatesBetweenSamples) {
  uint8_t pixels[] = {0, 255};
  Buffer<uint8_t> input(pixels, 2, 1, 1), output(12, 1, 1);
  ASSERT_EQ(kGaussianUpsamplers[1](nullptr, input, output), 0);
  // The two samples lie at 3 and 7. The first doubling puts 128 between them; the second adds (0 +
  // 128 + 1) >> 1 = 64 and (128 + 255 + 1) >> 1 = 192.
  EXPECT_THAT(Row(output, 0),
              ElementsAre(0, 0, 0, 0, 64, 128, 192, 255, 255, 255, 255, 255));
}

TEST(GaussianUpsamplerTest, RoundsAcrossBeforeDown) {
  uint8_t pixels[] = {1, 0,  //
                      1, 2};
  Buffer<uint8_t> input(pixels, 2, 2, 1), output(4, 4, 1);
  // Across, the rows average to (1 + 0 + 1) >> 1 = 1 and (1 + 2 + 1) >> 1 = 2; down, these give (1
  // + 2 + 1) >> 1 = 2.
  ASSERT_EQ(kGaussianUpsamplers[0](nullptr, input, output), 0);
  EXPECT_EQ(output(2, 2, 0), 2);  // Down before across gives 1.
}

TEST(GaussianFilterTest, BoxFilterSmoothsFurther) {
  uint8_t pixels[] = {0,   1, 2,   250,  //
                      255, 3, 1,   0,    //
                      7,   0, 255, 9,    //
                      0,   0, 1,   128};
  Buffer<uint8_t> input(pixels, 4, 4, 1), output(4, 4, 1);
  ASSERT_EQ(kGaussianFilters[0](nullptr, input, false, output), 0);
  // The first pixel comes from the coarse samples 0 and 1 above, 129 and 50 below. Averaged across
  // they are 1 and 90, and down 46.
  EXPECT_THAT(Row(output, 0), ElementsAre(46, 26, 77, 127));
  ASSERT_EQ(kGaussianFilters[0](nullptr, input, true, output), 0);
  EXPECT_THAT(Row(output, 0), ElementsAre(53, 50, 83, 115));
}

TEST(GaussianFilterTest, AsksForTheInputUnderAllItsLevels) {
  Buffer<uint8_t> output(nullptr, 100, 50, 2), input(nullptr, 1000, 1000, 5);
  output.set_min(5, 7, 1);
  input.set_min(-200, -300, 0);
  ASSERT_EQ(kGaussianFilters[3](nullptr, input, false, output), 0);
  // Minimum, extent and stride. In x, 5 goes up four levels to -1, less 2 for the box is -3, times
  // 16 is -48. The last column, 104, goes up to 6, plus 2 is 8, and 2x + 2 four times leads to
  // 158, which makes 207 columns. The margin for the box is there even when the filter is off.
  const int expected[3][3] = {
      {-48, 207, 1}, {-48, 159, 207}, {1, 2, 207 * 159}};
  for (int d = 0; d < 3; ++d) {
    EXPECT_EQ(input.dim(d).min(), expected[d][0]);
    EXPECT_EQ(input.dim(d).extent(), expected[d][1]);
    EXPECT_EQ(input.dim(d).stride(), expected[d][2]);
  }
}

}  // namespace
}  // namespace llv_pipelines
