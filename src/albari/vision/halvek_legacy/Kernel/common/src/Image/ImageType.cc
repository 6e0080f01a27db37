/*
 * Ties the numbers of image types to names and to functions that make empty images, and two
 * smaller enums to the words that stand for them in streams. eim_string() and eim_newImage() both
 * look a type up through record(), so a number without an entry in the table raises from either.
 * The two enums go through ebs_EnumNames tables instead, which name, write and read them.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// The type goes unused, as the class alone settles it. The parameter is there so that the function
// fits TypeRecord::create.
template <typename Image>
eim_Image* create(eim_ImageType) {
  return new Image;
}

// One class serves all stereo types, so the whole number is handed on to the constructor: 518, for
// instance, is 512 | 6, a pair of RGB images.
eim_Image* createPair(eim_ImageType typeA) {
  return new eim_StereoImage(typeA);
}

struct TypeRecord {
  eim_ImageType type;
  const char* name;
  // Stays null for types that have a name but cannot be made by number, which eim_newImage()
  // answers with null.
  eim_Image* (*create)(eim_ImageType typeA) = nullptr;
};

// Combinations are entries of their own, since the search compares whole numbers and does not take
// marks and pixels apart. A new combination needs a line here even if its parts are known.
constexpr TypeRecord kImageTypes[] = {
    {eim_BYTE_IMAGE, "ByteImage", &create<eim_ByteImage>},
    {eim_FLOAT_IMAGE, "FloatImage", &create<eim_FloatImage>},
    {eim_COMPLEX_IMAGE, "ComplexImage", &create<eim_ComplexImage>},
    {eim_ABS_PHASE_IMAGE, "AbsPhaseImage", &create<eim_AbsPhaseImage>},
    {eim_JET_IMAGE, "JetImage"},
    {eim_RGB_BYTE_IMAGE, "RGBByteImage", &create<eim_RGBByteImage>},
    {eim_RGB_FLOAT_IMAGE, "RGBFloatImage"},
    {eim_UV_BYTE_IMAGE, "UVByteImage"},
    {eim_SEGM_LC_BYTE_IMAGE, "SegmLCByteImage", &create<eim_SegmLCByteImage>},
    {eim_INT_IMAGE, "IntImage", &create<eim_IntImage>},
    {eim_SHORT_IMAGE, "ShortImage", &create<eim_ShortImage>},
    {eim_PYRAMIDAL_IMAGE, "PyramidalImage", &create<eim_PyramidalImage>},
    {eim_PYRAMIDAL_IMAGE | eim_BYTE_IMAGE, "PyramidalByteImage",
     &create<eim_PyramidalImage>},
    {eim_STEREO_IMAGE, "StereoImage", &createPair},
    {eim_STEREO_IMAGE | eim_BYTE_IMAGE, "StereoByteImage", &createPair},
    {eim_STEREO_IMAGE | eim_RGB_BYTE_IMAGE, "StereoRGBByteImage", &createPair},
    {eim_STEREO_IMAGE | eim_UV_BYTE_IMAGE, "StereoUVByteImage", &createPair},
    {eim_STEREO_IMAGE | eim_SEGM_LC_BYTE_IMAGE, "StereoSeqmLCByteImage",
     &createPair},
    {eim_STEREO_IMAGE | eim_PYRAMIDAL_IMAGE | eim_BYTE_IMAGE,
     "StereoPyramidalByteImage", &createPair},
    {eim_IMAGE_SEQUENCE, "ImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_BYTE_IMAGE, "ByteImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_FLOAT_IMAGE, "FloatImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_RGB_BYTE_IMAGE, "RGBByteImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_SEGM_LC_BYTE_IMAGE, "SegmLCByteImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_SHORT_IMAGE, "ShortImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_STEREO_IMAGE | eim_BYTE_IMAGE,
     "StereoByteImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_STEREO_IMAGE | eim_RGB_BYTE_IMAGE,
     "StereoRGBByteImageSequence"},
    {eim_IMAGE_SEQUENCE | eim_STEREO_IMAGE | eim_SEGM_LC_BYTE_IMAGE,
     "StereoSegmLCByteImageSequence"},
};

// Finds 257 as 256 | 1, while 514, which is 512 | 2, has no entry and raises. The reference stays
// valid, as the table lives as long as the program.
const TypeRecord& record(eim_ImageType typeA) {
  for (const TypeRecord& record : kImageTypes) {
    if (record.type == typeA) return record;
  }
  throw ert_Error(
      "ebs_String& operator<<( ebs_String& stringA, eim_ImageType imageTypeA "
      "): undefined image type");
}

// The first text is raised for numbers without a name, the second for words without a number, with
// the word in place of %s.
constexpr ebs_EnumNames<eim_PixelAvgType> kPixelAvgTypes = {
    {{eim_PIXEL_AVG_BACKGROUND, "PixelAvgBackground"},
     {eim_PIXEL_AVG_NODES, "PixelAvgNodes"}},
    "ebs_String& operator<<( ebs_String& stringA, eim_PixelAvgType "
    "pixelAvgTypeA ): undefined pixel average type",
    "const ebs_String& operator>>( const ebs_String& stringA, "
    "eim_PixelAvgType& pixelAvgTypeA ): could not parse '%s'"};

// The words are spelled like the enumerators, prefix included, unlike those of the table above.
constexpr ebs_EnumNames<eim_CompressionType> kCompressionTypes = {
    {{eim_UNCOMPRESSED, "eim_UNCOMPRESSED"}, {eim_4x4_PATCH, "eim_4x4_PATCH"}},
    "ebs_String& operator<<( ebs_String& stringA, eim_CompressionType "
    "compressionTypeA ): undefined compression type",
    "const ebs_String& operator>>( const ebs_String& stringA, "
    "eim_CompressionType& compressionTypeA ): could not parse '%s'"};

}  // namespace

ebs_String eim_string(eim_ImageType imageTypeA) {
  return record(imageTypeA).name;
}

eim_Image* eim_newImage(eim_ImageType imageTypeA) {
  const TypeRecord& type = record(imageTypeA);
  // A type such as 5 is known but has no function, hence the null. An unknown number has already
  // raised in record().
  return type.create == nullptr ? nullptr : type.create(imageTypeA);
}

ebs_String eim_string(eim_PixelAvgType pixelAvgTypeA) {
  return kPixelAvgTypes.name(pixelAvgTypeA);
}

ebs_String eim_string(eim_CompressionType compressionTypeA) {
  return kCompressionTypes.name(compressionTypeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, eim_PixelAvgType pixelAvgTypeA) {
  return kPixelAvgTypes.write(outA, pixelAvgTypeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          eim_CompressionType compressionTypeA) {
  return kCompressionTypes.write(outA, compressionTypeA);
}

// Case counts: PixelAvgNodes is read, but pixelavgnodes raises.
esm_InStream& operator>>(esm_InStream& inA, eim_PixelAvgType& pixelAvgTypeA) {
  return kPixelAvgTypes.readKnown(inA, pixelAvgTypeA);
}

esm_InStream& operator>>(esm_InStream& inA,
                         eim_CompressionType& compressionTypeA) {
  return kCompressionTypes.readKnown(inA, compressionTypeA);
}

FACE_NAMESPACE_END
