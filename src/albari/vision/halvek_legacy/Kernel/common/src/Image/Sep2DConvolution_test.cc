/*
 * Runs the filter on images small enough to check by hand, then looks at type checks, storage,
 * cloning and errors. makeConvolution builds the filters. KernelTest sends each case through both
 * directions with a neutral kernel in the other one. The fixture shares a constant convolution and
 * image with the remaining tests, so whatever changes something does so on a copy.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Sep2DConvolution.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

using Floats = PixelsOf<eim_FloatImage>;

// An empty list leaves its kernel empty, which makes the whole result 0. The kernel that changes
// nothing is {1}.
eim_Sep2DConvolution makeConvolution(const Floats& xKernelA,
                                     const Floats& yKernelA) {
  eim_Sep2DConvolution convolution;
  for (const float weight : xKernelA) convolution.xKernel.append(weight);
  for (const float weight : yKernelA) convolution.yKernel.append(weight);
  return convolution;
}

// filtered is what line has to become, with as many pixels. name ends up in the name of the test,
// so it must be unique and free of spaces.
struct KernelCase {
  const char* name;
  Floats kernel;
  Floats line;
  Floats filtered;
};

class KernelTest : public testing::TestWithParam<KernelCase> {};

// The same numbers are laid out as one row and then as one column. filtered is reused, so the
// second run also has to turn a one-row output into a one-column one.
TEST_P(KernelTest, FiltersRowsAndColumnsAlike) {
  const KernelCase& c = GetParam();
  const auto row =
      makeImage<eim_FloatImage>(static_cast<int32>(c.line.size()), c.line);
  eim_FloatImage filtered;
  makeConvolution(c.kernel, {1}).process(row, filtered);
  EXPECT_THAT(filtered, ElementsAreArray(c.filtered));
  EXPECT_EQ(filtered.height(), 1);

  const auto column = makeImage<eim_FloatImage>(1, c.line);
  makeConvolution({1}, c.kernel).process(column, filtered);
  EXPECT_THAT(filtered, ElementsAreArray(c.filtered));
  EXPECT_EQ(filtered.width(), 1);
}

// A pixel meets the weight at index length / 2. In Even that is the second of two: 1 * 0 + 2 * 3 =
// 6, then 1 * 3 + 2 * 5 = 13. At the right end of BorderIsNotNormalised, 0.25 * 8 + 0.5 * 12 = 8
// is not scaled up for the weight that falls outside.
INSTANTIATE_TEST_SUITE_P(
    Sep2DConvolution, KernelTest,
    testing::Values(
        KernelCase{
            "FirstWeightMeetsLowestIndex", {1, 2, 3}, {1, 0, 0}, {2, 1, 0}},
        KernelCase{"BorderIsNotNormalised",
                   {0.25f, 0.5f, 0.25f},
                   {4, 8, 12},
                   {4, 8, 8}},
        KernelCase{"Even", {1, 2}, {3, 5, 7}, {6, 13, 19}},
        KernelCase{"One", {3}, {1, 2}, {3, 6}},
        KernelCase{"AsLongAsTheLine", {1, 1, 1}, {1, 2, 4}, {3, 7, 6}},
        KernelCase{"TooLong", {1, 1, 1}, {1, 2}, {0, 0}},
        KernelCase{"Empty", {}, {1, 2}, {0, 0}}),
    [](const auto& info) { return std::string(info.param.name); });

class Sep2DConvolutionTest : public testing::Test {
 protected:
  const eim_Sep2DConvolution convolution = makeConvolution({1, 2}, {0, 1, 3});
  const eim_FloatImage image = makeImage<eim_FloatImage>(2, {1, 2, 3, 4, 0, 1});
};

// The x kernel turns the rows (1, 2), (3, 4), (0, 1) into (2, 5), (6, 11), (0, 2). The y kernel
// then adds three times the row below: 2 + 3 * 6 = 20 and 5 + 3 * 11 = 38. As input and output are
// one object, a pixel overwritten too early would show in these sums.
TEST_F(Sep2DConvolutionTest, FiltersRowsThenColumnsAlsoInPlace) {
  eim_FloatImage filtered;
  filtered.size(9, 9);
  filtered = image;
  filtered.exactSize(true);  // The rest of the memory goes with the next size.
  convolution.process(filtered, filtered);
  EXPECT_THAT(filtered, ElementsAre(20, 38, 6, 17, 0, 2));
}

TEST_F(Sep2DConvolutionTest, TakesFloatImagesOnly) {
  const eim_ByteImage byteImage;
  eim_ByteImage out;
  EXPECT_THAT(errorOf([&] { convolution.process(byteImage, out); }),
              HasSubstr("const:inImageA (eim_ByteImage) must be "
                        "eim_FloatImage\n"));
  // The input fits this time, so the complaint has to be about the output.
  EXPECT_THAT(errorOf([&] { convolution.process(image, out); }),
              HasSubstr("outImageA (eim_ByteImage)"));
  EXPECT_TRUE(convolution.supports(image.classId(), image.classId()));
  EXPECT_FALSE(convolution.supports(image.classId(), out.classId()));
}

TEST_F(Sep2DConvolutionTest, KeepsItsKernelsInBothForms) {
  // written deduces its type from this reference, so it is called for ebs_Object, as it is for the
  // kernels below.
  const ebs_Object& object = convolution;
  EXPECT_EQ(written(object),
            "eim_Sep2DConvolution 1.00\n"
            "x kernel = " +
                written<ebs_Object>(convolution.xKernel) + "\ny kernel = " +
                written<ebs_Object>(convolution.yKernel) + "\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Names no class, so the one to create has to come from the data.
    ebs_ObjectRef copy;
    readFrom(written(object, ioType), copy, ioType);
    const auto& read = copy.object<eim_Sep2DConvolution>();
    EXPECT_THAT(read.xKernel, ElementsAre(1, 2));
    EXPECT_THAT(read.yKernel, ElementsAre(0, 1, 3));
  }
}

TEST_F(Sep2DConvolutionTest, ReadsVersionsWithTheClassName) {
  std::string data = written<ebs_Object>(convolution);
  // The text starts with the class name and the version, so the first 1.00 found is that of the
  // convolution itself and not one further on.
  data.replace(data.find("1.00"), 4, "eim_Sep2DConvolution version = 1.00");
  eim_Sep2DConvolution read;
  readFrom<ebs_Object>(data, read);
  EXPECT_THAT(read.yKernel, ElementsAre(0, 1, 3));
}

TEST_F(Sep2DConvolutionTest, CopiesOnlyItsLikeAndCannotBeCompared) {
  ebs_ObjectPtr clone = static_cast<const ebs_Object&>(convolution).clone();
  EXPECT_THAT(ebs_cast<eim_Sep2DConvolution>(*clone)->xKernel,
              ElementsAre(1, 2));
  // Both sides are known by their base classes here, so the mismatch can show at run time only.
  EXPECT_THAT(errorOf([&] { *clone = image; }),
              HasSubstr("cannot convert class 'eim_FloatImage&' into "
                        "'eim_Sep2DConvolution&'"));
  EXPECT_THAT(errorOf([&] { (void)(*clone == convolution); }),
              HasSubstr("ert_NotImplementedError"));
  clone->free();
  EXPECT_THAT(ebs_cast<eim_Sep2DConvolution>(*clone)->xKernel, ElementsAre());
}

}  // namespace

FACE_NAMESPACE_END
