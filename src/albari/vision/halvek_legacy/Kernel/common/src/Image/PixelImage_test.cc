// What all images of pixels do: take over, cut, mirror and store them, each
// class in its own way.

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <limits>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Puts the number into one part that tells pixels apart and gives the others fixed values, so that
// one list of numbers serves all classes. A copy that lost the second channel of {5, 200} would be
// noticed too.
template <typename Pixel>
Pixel makePixel(uint8 valueA) {
  if constexpr (std::is_same_v<Pixel, ebs_RGBByte>) {
    return {valueA, 0, valueA};
  } else if constexpr (std::is_same_v<Pixel, ebs_UVByte>) {
    return {valueA, 200};
  } else if constexpr (std::is_same_v<Pixel, ebs_Complex>) {
    return {0, static_cast<float>(valueA)};
  } else if constexpr (std::is_same_v<Pixel, ebs_AbsPhase>) {
    return {static_cast<float>(valueA), ebs_Phase(100)};
  } else {
    return valueA;
  }
}

// Takes the pixels row by row: width 2 and four numbers make an image of 2 x 2.
template <typename Image>
Image makeOf(int32 widthA, const std::vector<uint8>& valuesA) {
  PixelsOf<Image> pixels;
  for (const uint8 value : valuesA) {
    pixels.push_back(makePixel<typename Image::value_type>(value));
  }
  return makeImage<Image>(widthA, pixels);
}

// Holds nothing itself; each test below runs once for every class in the list.
template <typename Image>
class PixelImageTest : public testing::Test {};

using PixelImages =
    testing::Types<eim_AbsPhaseImage, eim_ByteImage, eim_ComplexImage,
                   eim_FloatImage, eim_IntImage, eim_RGBByteImage,
                   eim_ShortImage, eim_UVByteImage>;
TYPED_TEST_SUITE(PixelImageTest, PixelImages);

TYPED_TEST(PixelImageTest, RepeatsBorderPixelsBeyondTheSource) {
  const auto source = makeOf<TypeParam>(2, {1, 2, 3, 4});
  TypeParam image;
  // The section runs from -2 up to 3 and from -1 up to 4, so it has 5 x 5 pixels. Columns -2 to 0
  // show the first column of the source and columns 1 and 2 the second; rows -1 and 0 show the
  // first row, rows 1 to 3 the second.
  image.copy(source, ets_IntRect(-2, -1, 3, 4));
  EXPECT_EQ(image.width(), 5);
  EXPECT_TRUE(image == makeOf<TypeParam>(5, {1, 1, 1, 2, 2,  //
                                             1, 1, 1, 2, 2,  //
                                             3, 3, 3, 4, 4,  //
                                             3, 3, 3, 4, 4,  //
                                             3, 3, 3, 4, 4}));
}

TYPED_TEST(PixelImageTest, CopiesWhatLiesInTheTarget) {
  const auto source = makeOf<TypeParam>(3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
  // Each call starts with a new target of 2 x 2 zeros, so a 0 in a result marks a pixel that was
  // left alone.
  const auto copied = [&](int32 xA, int32 yA, const ets_IntRect& sectionA) {
    auto image = makeOf<TypeParam>(2, {0, 0, 0, 0});
    image.copy(ets_Int2DVec(xA, yA), source, sectionA);
    return image;
  };
  // The corner of the target meets column 2 and row 1 of the source, which is 6, with 9 below. The
  // right column lies beyond the source and keeps its zeros.
  EXPECT_TRUE(copied(-2, -1, source.rect()) ==
              makeOf<TypeParam>(2, {6, 0, 9, 0}));
  // The section is the single pixel in column 1 and row 2, an 8.
  EXPECT_TRUE(copied(1, 0, {1, 2, 2, 3}) == makeOf<TypeParam>(2, {0, 8, 0, 0}));
  // Corners that come from floats may lie anywhere.
  constexpr int32 kMin = std::numeric_limits<int32>::min();
  constexpr int32 kMax = std::numeric_limits<int32>::max();
  // The target meets the far upper left end of the section, where the first pixel of the source is
  // repeated.
  EXPECT_TRUE(copied(0, 0, {kMin, kMin, kMax, kMax}) ==
              makeOf<TypeParam>(2, {1, 1, 1, 1}));
  // Position and corner cancel out: column 0 of the target meets column kMin - kMin = 0 of the
  // source. The section is one row high, so the second row stays 0.
  EXPECT_TRUE(copied(kMin, 0, {kMin, 0, kMax, 1}) ==
              makeOf<TypeParam>(2, {1, 2, 0, 0}));
  // Beside the target, some raise.
  TypeParam withoutColumns;
  withoutColumns.size(0, 2);
  // The result is not looked at, since classes differ in whether they raise. What counts is that
  // the call returns and the target stays without columns.
  errorOf([&] { withoutColumns.copy(1, 0, source); });
  EXPECT_EQ(withoutColumns.width(), 0);
  // What only touches the target is no mistake.
  EXPECT_EQ(warningsOf([&] { copied(2, 2, source.rect()); }), "");
}

TYPED_TEST(PixelImageTest, CopiesDoNotShareAnything) {
  const auto source = makeOf<TypeParam>(2, {1, 2});
  TypeParam copy(source);
  TypeParam assigned;
  assigned = source;
  // Changes the pixels of one copy and the size of the other; neither may show in the source.
  copy.fill(makePixel<typename TypeParam::value_type>(9));
  assigned.size(1, 1);
  EXPECT_TRUE(source == makeOf<TypeParam>(2, {1, 2}));
  EXPECT_FALSE(copy == source);
  // The same pixels in one column instead of one row are a different image.
  EXPECT_FALSE(makeOf<TypeParam>(1, {1, 2}) == source);
}

TYPED_TEST(PixelImageTest, Mirrors) {
  auto image = makeOf<TypeParam>(3, {1, 2, 3, 4, 5, 6});
  // Complex images raise here, and the rest of the test is left out for them.
  if (std::is_same_v<TypeParam, eim_ComplexImage>) {
    EXPECT_THAT(errorOf([&] { image.mirrorY(); }),
                HasSubstr("mirrorY() not implemented"));
    return;
  }
  image.mirrorX();
  EXPECT_TRUE(image == makeOf<TypeParam>(3, {3, 2, 1, 6, 5, 4}));
  // Works on the image already mirrored, so both steps together reverse the order of all pixels.
  image.mirrorY();
  EXPECT_TRUE(image == makeOf<TypeParam>(3, {6, 5, 4, 3, 2, 1}));
}

TEST(PixelImageEqualityTest, AllowsForRoundingOfPartsOnly) {
  const auto complex = [](float reA, float imA) {
    return makeImage<eim_ComplexImage>(1, {{reA, imA}});
  };
  // Half of the one part in ten thousand that is allowed.
  EXPECT_TRUE(complex(1, 0) == complex(1.00005f, 0));
  // The tolerance goes by the size of the numbers, so next to 0 even a tiny difference counts.
  EXPECT_FALSE(complex(0, 0) == complex(0.000001f, 0));
  const auto phase = [](float absA, int16 stepsA) {
    return makeImage<eim_AbsPhaseImage>(1, {{absA, ebs_Phase(stepsA)}});
  };
  // 9 steps of phase are the most that pass; the next line has 10.
  EXPECT_TRUE(phase(1, 100) == phase(1.00005f, 109));
  EXPECT_FALSE(phase(1, 100) == phase(1, 110));
  EXPECT_TRUE(phase(1, 32767) == phase(1, -32768));
  // Images of plain floats get no tolerance, so the difference accepted above makes them unequal.
  EXPECT_FALSE(makeImage<eim_FloatImage>(1, {1}) ==
               makeImage<eim_FloatImage>(1, {1.00005f}));
}

// The text comes from a function, so that images are made when the test runs and not while the
// cases are being listed.
struct TextCase {
  const char* name;
  std::function<std::string()> text;
  const char* expected;
};

class PixelImageTextTest : public testing::TestWithParam<TextCase> {};

TEST_P(PixelImageTextTest, HasALinePerRow) {
  EXPECT_EQ(GetParam().text(), GetParam().expected);
}

template <typename Image>
std::function<std::string()> textOf(const PixelsOf<Image>& pixelsA) {
  // Captures a copy of the pixels, as the argument is gone by the time the test calls this.
  return [pixelsA] { return written(makeImage<Image>(2, pixelsA)); };
}

// A phase of 16384 steps out of 65536 is a quarter turn, 0.5PI. The blanks before the comma and at
// the end of the first case belong to the text of the pixel itself. Byte images have a header of
// their own with the compression type, yet their pixels look the same in text.
INSTANTIATE_TEST_SUITE_P(
    PixelImage, PixelImageTextTest,
    testing::Values(
        TextCase{"AbsPhase",
                 textOf<eim_AbsPhaseImage>({{2, ebs_Phase(16384)}, {}}),
                 "eim_AbsPhaseImage 1.00 width = 2\nheight = 1\n"
                 "2 exp( 0.5PI i ) , 0 exp( 0PI i ) \n"},
        TextCase{"Byte", textOf<eim_ByteImage>({0, 255}),
                 "eim_ByteImage eim_ByteImage version = 1.01\n"
                 "compression type = eim_4x4_PATCH\n"
                 "width = 2\nheight = 1\n0 255 \n"},
        TextCase{"Complex", textOf<eim_ComplexImage>({{3, 4}, {}}),
                 "eim_ComplexImage 1.00 width = 2\nheight = 1\n"
                 "( 3 + i4 ), ( 0 + i0 )\n"},
        TextCase{"Float", textOf<eim_FloatImage>({1.5f, -2, 3, 4}),
                 "eim_FloatImage 1.00 width = 2\nheight = 2\n"
                 "1.5, -2\n3, 4\n"},
        TextCase{"Int", textOf<eim_IntImage>({-70000, 1}),
                 "eim_IntImage 1.00 width = 2\nheight = 1\n-70000 1 \n"},
        TextCase{"RGB", textOf<eim_RGBByteImage>({{1, 2, 3}, {}}),
                 "eim_RGBByteImage 1.00 width = 2\nheight = 1\n"
                 "[r = 1, g = 2, b = 3], [r = 0, g = 0, b = 0]\n"},
        TextCase{"Short", textOf<eim_ShortImage>({-5, 1}),
                 "eim_ShortImage 1.00 width = 2\nheight = 1\n-5 1 \n"},
        TextCase{"UV", textOf<eim_UVByteImage>({{1, 2}, {3, 4}}),
                 "eim_UVByteImage 1.00 width = 2\nheight = 1\n"
                 "[u = 1, v = 2], [u = 3, v = 4]\n"}),
    [](const auto& info) { return std::string(info.param.name); });

// Assigns through a reference to the base class, so the image has to find out at run time which
// pixels it is given. The reference keeps the temporary image alive until the function ends.
template <typename To, typename From>
PixelsOf<To> converted(const PixelsOf<From>& pixelsA) {
  To image;
  const eim_Image& source = makeImage<From>(1, pixelsA);
  image = source;
  return pixelsOf(image);
}

TEST(PixelConversionTest, KeepsTheLowBitsOfWholeNumbers) {
  using Bytes = PixelsOf<eim_ByteImage>;
  using Shorts = PixelsOf<eim_ShortImage>;
  using Ints = PixelsOf<eim_IntImage>;
  const PixelsOf<eim_FloatImage> floats = {255.9f, 256, 300.7f,
                                           -3.5f,  NAN, 1e10f};
  // Bytes keep the low eight bits of positive numbers, so 256 gives 0 and 300 gives 44. Negative
  // numbers and NAN give 0, and numbers from 4294967296 on give 255. The extra parentheses keep
  // the macro from splitting at the comma between the template arguments.
  EXPECT_EQ((converted<eim_ByteImage, eim_FloatImage>(floats)),
            (Bytes{255, 0, 44, 0, 0, 255}));
  // 1e10 first stops at 2147483647, whose low 16 bits are all set, which is -1 as a short.
  EXPECT_EQ((converted<eim_ShortImage, eim_FloatImage>(floats)),
            (Shorts{255, 256, 300, -3, 0, -1}));
  EXPECT_EQ((converted<eim_IntImage, eim_FloatImage>(floats)),
            (Ints{255, 256, 300, -3, 0, 2147483647}));
  // Whole numbers keep their low bits below 0 as well: -1 gives 255 here, where a float would give
  // 0.
  EXPECT_EQ((converted<eim_ByteImage, eim_IntImage>({300, -1})),
            (Bytes{44, 255}));
  EXPECT_EQ((converted<eim_ByteImage, eim_ShortImage>({300, -1})),
            (Bytes{44, 255}));
  // 70000 - 65536 = 4464.
  EXPECT_EQ((converted<eim_ShortImage, eim_IntImage>({70000})), (Shorts{4464}));
}

TEST(PixelConversionTest, CutsFloatsAsDoubles) {
  std::vector<float> numbers = {std::nanf(""), INFINITY, -INFINITY, -0.0f};
  // Powers from a quarter to 2 to the 39th cross the limits of all three types as well as 2 to the
  // 31st and 32nd, where the cuts change their way. The factor 1 hits each power exactly, and
  // 1.9999999 lies just below the next.
  for (int32 exponent = -2; exponent < 40; ++exponent) {
    for (const float factor : {1.f, 1.37f, 1.9999999f}) {
      numbers.push_back(std::ldexp(factor, exponent));
      numbers.push_back(-numbers.back());
    }
  }
  for (const float number : numbers) {
    // A double selects the other overload, the one with branches, which serves as the reference
    // here.
    const double wide = number;
    EXPECT_EQ(eim_cut<uint8>(number), eim_cut<uint8>(wide)) << number;
    EXPECT_EQ(eim_cut<int16>(number), eim_cut<int16>(wide)) << number;
    EXPECT_EQ(eim_cut<int32>(number), eim_cut<int32>(wide)) << number;
  }
}

// Compares the table in eim_Tint with the direct sum. Rounding the colour alone and adding the
// brightness later gives the same result, because y << 16 has no fraction.
TEST(PixelConversionTest, TintsAsByTheFormula) {
  const eim_To<ebs_RGBByte> toRGB;
  // 5 and 3 divide 255, so the loops reach both ends of each range, where sums pass the limits of
  // a byte.
  for (int32 y = 0; y < 256; y += 5) {
    for (int32 u = 0; u < 256; u += 3) {
      for (int32 v = 0; v < 256; v += 3) {
        const ebs_UVByte uv(static_cast<uint8>(u), static_cast<uint8>(v));
        const ebs_RGBByte expected(
            eim_roundFixed((y << 16) + 74442 * (v - 128)),
            eim_roundFixed((y << 16) - 25947 * (u - 128) - 37899 * (v - 128)),
            eim_roundFixed((y << 16) + 133770 * (u - 128)));
        // Stops at the first mistake; otherwise there could be a message for each of 384592
        // combinations.
        ASSERT_TRUE(toRGB(static_cast<uint8>(y), uv) == expected)
            << y << ' ' << u << ' ' << v;
      }
    }
  }
}

TEST(PixelConversionTest, TakesBrightnessAndMagnitude) {
  const PixelsOf<eim_RGBByteImage> colors = {
      {255, 255, 255}, {0, 0, 0}, {255, 0, 0}, {0, 0, 255}};
  // Full red gives a brightness of 76, full blue only 29.
  EXPECT_EQ((converted<eim_ByteImage, eim_RGBByteImage>(colors)),
            (PixelsOf<eim_ByteImage>{255, 0, 76, 29}));
  EXPECT_EQ((converted<eim_ShortImage, eim_RGBByteImage>(colors)),
            (PixelsOf<eim_ShortImage>{255, 0, 76, 29}));
  // The magnitude of 3 - 4i is 5.
  EXPECT_EQ((converted<eim_ByteImage, eim_ComplexImage>({{3, -4}})),
            (PixelsOf<eim_ByteImage>{5}));
  EXPECT_EQ((converted<eim_FloatImage, eim_ComplexImage>({{3, -4}})),
            (PixelsOf<eim_FloatImage>{5}));
  EXPECT_EQ((converted<eim_FloatImage, eim_AbsPhaseImage>({{5, ebs_Phase(7)}})),
            (PixelsOf<eim_FloatImage>{5}));
}

TEST(PixelConversionTest, GivesNumbersPhaseZero) {
  const auto numbers = converted<eim_AbsPhaseImage, eim_FloatImage>({-2.5f, 3});
  // The magnitude drops the sign, and the phase stays 0 rather than half a turn.
  EXPECT_EQ(numbers[0].abs, 2.5f);
  EXPECT_EQ(numbers[0].phase.steps, 0);
  const auto phases = converted<eim_AbsPhaseImage, eim_ComplexImage>({{0, 1}});
  EXPECT_EQ(phases[0].abs, 1);
  // The number i lies a quarter turn from 1, which is 16384 of 65536 steps.
  EXPECT_EQ(phases[0].phase.steps, 16384);
  const auto complex =
      converted<eim_ComplexImage, eim_AbsPhaseImage>({{2, ebs_Phase(16384)}});
  EXPECT_NEAR(complex[0].re, 0, 0.02);
  EXPECT_NEAR(complex[0].im, 2, 0.001);
}

enum class Outcome { kSilent, kWarning, kError };

std::ostream& operator<<(std::ostream& outA, Outcome outcomeA) {
  // In the order of the enumeration, whose values serve as the index.
  const char* const names[] = {"silent", "a warning", "an error"};
  return outA << names[static_cast<int32>(outcomeA)];
}

Outcome outcomeOf(const std::function<void()>& callA) {
  std::string error;
  // One call yields both, as the error is caught inside and the warnings are gathered outside.
  const std::string warnings = warningsOf([&] { error = errorOf(callA); });
  // An error counts more than warnings that came with it.
  if (error != "") return Outcome::kError;
  return warnings.empty() ? Outcome::kSilent : Outcome::kWarning;
}

template <typename Image>
eim_ImagePtr share() {
  eim_ImagePtr ptr;
  // Four default pixels at width 2 make an image of 2 x 2.
  ptr.adopt(new Image(makeImage<Image>(2, PixelsOf<Image>(4))));
  return ptr;
}

// One of each, two by two.
std::vector<eim_ImagePtr> allImages() {
  // The order matters: the lists of types in the cases below follow it.
  std::vector<eim_ImagePtr> images = {
      share<eim_ByteImage>(),    share<eim_FloatImage>(),
      share<eim_ComplexImage>(), share<eim_AbsPhaseImage>(),
      share<eim_RGBByteImage>(), share<eim_UVByteImage>()};
  // Refers to the image and not to its pointer, which may move when the vector grows.
  const eim_Image& gray = *images[0];
  images.emplace_back();
  images.back().adopt(new eim_SegmLCByteImage(gray));
  images.push_back(share<eim_IntImage>());
  images.push_back(share<eim_ShortImage>());
  return images;
}

// The types of images that a class takes, and what it says to other mistakes.
struct ClassCase {
  const char* name;
  int32 type;
  // This and the next three are the types, each followed by a blank, that assignment and the
  // operators +=, -= and *= accept without an error.
  const char* assigned;
  const char* added;
  const char* subtracted;
  const char* multiplied;
  const char* copied;
  // What happens when no pixel of the source meets the target.
  Outcome copiedApart;
  // What happens when an image is copied onto itself, one column to the right.
  Outcome copiedFromItself;
};

class ImageClassTest : public testing::TestWithParam<ClassCase> {
 protected:
  // A new one for each call.
  eim_ImagePtr image() const {
    for (const eim_ImagePtr& image : allImages()) {
      if (image->type() == GetParam().type) return image;
    }
    return eim_ImagePtr();
  }

  std::string typesTakenBy(void (*functionA)(eim_Image& imageA,
                                             const eim_Image& otherA)) const {
    std::string types;
    for (const eim_ImagePtr& other : allImages()) {
      // The target is new for every source, so no call sees a size or pixels left by the one
      // before. Only errors exclude a type; warnings do not.
      const std::string error = errorOf([&] { functionA(*image(), *other); });
      if (error == "") types += std::to_string(other->type()) + " ";
    }
    return types;
  }
};

TEST_P(ImageClassTest, TakesItsSources) {
  using Image = eim_Image;
  const ClassCase& c = GetParam();
  // The operators are called on the base class, so the class behind the reference decides what it
  // takes.
  EXPECT_EQ(typesTakenBy([](Image& a, const Image& b) { a = b; }), c.assigned);
  EXPECT_EQ(typesTakenBy([](Image& a, const Image& b) { a += b; }), c.added);
  EXPECT_EQ(typesTakenBy([](Image& a, const Image& b) { a -= b; }),
            c.subtracted);
  EXPECT_EQ(typesTakenBy([](Image& a, const Image& b) { a *= b; }),
            c.multiplied);
  EXPECT_EQ(typesTakenBy([](Image& a, const Image& b) { a.copy(b, b.rect()); }),
            c.copied);
}

TEST_P(ImageClassTest, TreatsMisplacedCopiesItsWay) {
  const eim_ImagePtr image = this->image();
  const eim_ImagePtr other = this->image();
  const auto copyTo = [](eim_Image& imageA, int32 xA, const eim_Image& otherA) {
    // Segmented images go through a copy of their own with one more argument.
    if (auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
      segmented->copy(xA, 0, otherA, eim_UV_SAMPLE_FAST);
    } else {
      imageA.copy(xA, 0, otherA);
    }
  };
  // Both images are 2 pixels wide: at -2 the source covers columns -2 and -1, at 5 columns 5 and
  // 6, none of them in the target.
  for (const int32 x : {-2, 5}) {
    EXPECT_EQ(outcomeOf([&] { copyTo(*image, x, *other); }),
              GetParam().copiedApart)
        << x;
  }
  EXPECT_EQ(outcomeOf([&] { copyTo(*image, 1, *image); }),
            GetParam().copiedFromItself);
  // Becoming a section of itself is an error for all classes, even for byte images, which may be
  // copied onto themselves in place.
  EXPECT_EQ(outcomeOf([&] { image->copy(*image, image->rect()); }),
            Outcome::kError);
}

// The types are 1 for bytes, 2 floats, 3 complex, 4 magnitude and phase, 6 RGB, 8 UV, 9 segmented,
// 10 int and 11 short. Thus "1 6 9 " for RGB means that it can be assigned bytes, RGB and
// segmented images. The lists are compared as strings, so the order and the last blank count.
INSTANTIATE_TEST_SUITE_P(
    PixelImage, ImageClassTest,
    testing::Values(
        ClassCase{"Byte", 1, "1 2 3 6 9 10 11 ", "1 2 10 ", "1 2 10 ",
                  "1 2 10 ", "1 2 ", Outcome::kSilent, Outcome::kSilent},
        ClassCase{"Float", 2, "1 2 3 4 10 ", "1 2 3 4 10 ", "1 2 3 4 10 ",
                  "1 2 3 4 10 ", "1 2 3 4 ", Outcome::kError, Outcome::kError},
        ClassCase{"Complex", 3, "1 2 3 4 ", "1 3 4 ", "1 2 3 4 ", "1 2 3 4 ",
                  "1 2 3 4 ", Outcome::kError, Outcome::kError},
        ClassCase{"AbsPhase", 4, "1 2 3 4 ", "", "", "1 2 3 4 ", "1 2 3 4 ",
                  Outcome::kWarning, Outcome::kError},
        ClassCase{"RGB", 6, "1 6 9 ", "6 ", "6 ", "", "6 ", Outcome::kWarning,
                  Outcome::kError},
        ClassCase{"UV", 8, "8 ", "", "", "", "8 ", Outcome::kWarning,
                  Outcome::kError},
        ClassCase{"Segmented", 9, "1 6 9 ", "", "", "", "1 6 9 ",
                  Outcome::kError, Outcome::kError},
        ClassCase{"Int", 10, "1 2 10 ", "1 2 10 ", "1 2 10 ", "1 2 10 ",
                  "1 2 10 ", Outcome::kError, Outcome::kError},
        ClassCase{"Short", 11, "1 2 3 6 9 10 11 ", "1 2 10 11 ", "1 2 10 11 ",
                  "1 2 10 11 ", "1 2 11 ", Outcome::kWarning, Outcome::kError}),
    [](const auto& info) { return std::string(info.param.name); });

// Applies one operator to two images of a single pixel, which may differ in class, and returns the
// pixel that results.
template <typename To, typename From>
PixelsOf<To> calculated(typename To::value_type pixelA, const char operatorA,
                        typename From::value_type otherA) {
  To image = makeImage<To>(1, {pixelA});
  const From other = makeImage<From>(1, {otherA});
  if (operatorA == '+') image += other;
  if (operatorA == '-') image -= other;
  if (operatorA == '*') image *= other;
  return pixelsOf(image);
}

TEST(PixelArithmeticTest, WrapsWholeNumbersAround) {
  using Bytes = PixelsOf<eim_ByteImage>;
  using Shorts = PixelsOf<eim_ShortImage>;
  using Ints = PixelsOf<eim_IntImage>;
  constexpr auto byByte = calculated<eim_ByteImage, eim_ByteImage>;
  constexpr auto byFloat = calculated<eim_ByteImage, eim_FloatImage>;
  // 300 - 256 = 44, and the product below wraps in the same way.
  EXPECT_EQ(byByte(200, '+', 100), Bytes{44});
  EXPECT_EQ(byByte(1, '-', 2), Bytes{255});
  EXPECT_EQ(byByte(100, '*', 3), Bytes{44});
  EXPECT_EQ(byFloat(10, '+', 1.9f), Bytes{11});
  // The float is cut to a byte before it is added or subtracted: -1.9 becomes 0 and 10 stays,
  // while 1.9 above counts as 1.
  EXPECT_EQ(byFloat(10, '-', -1.9f), Bytes{10});
  // Products are cut only afterwards: 1.5 becomes 1, where a factor cut first would give 0.
  EXPECT_EQ(byFloat(3, '*', 0.5f), Bytes{1});
  constexpr auto shorts = calculated<eim_ShortImage, eim_ShortImage>;
  // 60000 - 65536 = -5536.
  EXPECT_EQ(shorts(30000, '+', 30000), Shorts{-5536});
  EXPECT_EQ(shorts(-32768, '-', 1), Shorts{32767});
  EXPECT_EQ((calculated<eim_IntImage, eim_IntImage>(2147483647, '+', 1)),
            Ints{-2147483647 - 1});
  EXPECT_EQ((calculated<eim_IntImage, eim_FloatImage>(3, '*', 0.5f)), Ints{1});
  // The summand is cut first, to -1, which gives 2; cutting the sum of 1.5 would give 1.
  EXPECT_EQ((calculated<eim_IntImage, eim_FloatImage>(3, '+', -1.5f)), Ints{2});
}

TEST(PixelArithmeticTest, StopsColorsAtTheirLimits) {
  // Unlike bytes, which wrap around, channels stop at 255 and 0: 200 + 100 gives 255, and 50 - 100
  // gives 0.
  constexpr auto colors = calculated<eim_RGBByteImage, eim_RGBByteImage>;
  EXPECT_EQ(colors({200, 100, 10}, '+', {100, 100, 10}),
            (PixelsOf<eim_RGBByteImage>{{255, 200, 20}}));
  EXPECT_EQ(colors({50, 10, 5}, '-', {100, 20, 5}),
            (PixelsOf<eim_RGBByteImage>{{0, 0, 0}}));
}

TEST(PixelArithmeticTest, MultipliesComplexNumbers) {
  const auto product =
      calculated<eim_ComplexImage, eim_ComplexImage>({1, 2}, '*', {3, 4})[0];
  // (1 + 2i) * (3 + 4i) has the real part 3 - 8 and the imaginary part 4 + 6.
  EXPECT_EQ(product.re, -5);
  EXPECT_EQ(product.im, 10);
  const auto turned = calculated<eim_AbsPhaseImage, eim_AbsPhaseImage>(
      {2, ebs_Phase(30000)}, '*', {3, ebs_Phase(10000)})[0];
  EXPECT_EQ(turned.abs, 6);
  // Magnitudes multiply and phases add: 30000 + 10000 wraps around to 40000 - 65536 = -25536.
  EXPECT_EQ(turned.phase.steps, -25536);
  const auto scaled = calculated<eim_AbsPhaseImage, eim_FloatImage>(
      {3, ebs_Phase(7)}, '*', -2)[0];
  // Of the factor -2 only the magnitude counts, and the phase is not turned.
  EXPECT_EQ(scaled.abs, 6);
  EXPECT_EQ(scaled.phase.steps, 7);
}

TEST(PixelArithmeticTest, ComparesSizesBeforeClasses) {
  auto image = makeImage<eim_FloatImage>(1, {1});
  EXPECT_EQ(errorOf([&] {
              // Both the size and the class are wrong here, and the message must be about the
              // size. The product below has equal sizes, so that the class is what it complains
              // about.
              image += makeImage<eim_RGBByteImage>(2, {{}, {}});
            }),
            "ert_RangeError eim_Image& eim_FloatImage::operator+=( const "
            "eim_Image& imageA ): sizes do not fit");
  EXPECT_EQ(errorOf([&] { image *= makeImage<eim_RGBByteImage>(1, {{}}); }),
            "ert_Error eim_Image& eim_FloatImage::operator*=( const eim_Image& "
            "imageA ): attempt to multiply with an unknown type");
}

}  // namespace

FACE_NAMESPACE_END
