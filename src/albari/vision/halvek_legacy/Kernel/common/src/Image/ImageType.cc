#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

struct Name {
  int32 number;
  const char* name;
};

constexpr Name kImageTypes[] = {
    {1, "ByteImage"},
    {2, "FloatImage"},
    {3, "ComplexImage"},
    {4, "AbsPhaseImage"},
    {5, "JetImage"},
    {6, "RGBByteImage"},
    {7, "RGBFloatImage"},
    {8, "UVByteImage"},
    {9, "SegmLCByteImage"},
    {10, "IntImage"},
    {11, "ShortImage"},
    {256, "PyramidalImage"},
    {257, "PyramidalByteImage"},
    {512, "StereoImage"},
    {513, "StereoByteImage"},
    {518, "StereoRGBByteImage"},
    {520, "StereoUVByteImage"},
    {521, "StereoSeqmLCByteImage"},
    {769, "StereoPyramidalByteImage"},
    {1024, "ImageSequence"},
    {1025, "ByteImageSequence"},
    {1026, "FloatImageSequence"},
    {1030, "RGBByteImageSequence"},
    {1033, "SegmLCByteImageSequence"},
    {1035, "ShortImageSequence"},
    {1537, "StereoByteImageSequence"},
    {1542, "StereoRGBByteImageSequence"},
    {1545, "StereoSegmLCByteImageSequence"},
};

constexpr Name kPixelAvgTypes[] = {
    {eim_PIXEL_AVG_BACKGROUND, "PixelAvgBackground"},
    {eim_PIXEL_AVG_NODES, "PixelAvgNodes"},
};

constexpr Name kCompressionTypes[] = {
    {eim_UNCOMPRESSED, "eim_UNCOMPRESSED"},
    {eim_4x4_PATCH, "eim_4x4_PATCH"},
};

template <size_t kSize>
ebs_String nameOf(const Name (&namesA)[kSize], int32 numberA,
                  const char* errorA) {
  for (const Name& name : namesA) {
    if (name.number == numberA) return name.name;
  }
  throw ert_Error("%s", errorA);
}

template <typename Type, size_t kSize>
Type parse(const Name (&namesA)[kSize], const ebs_String& stringA,
           const char* functionA) {
  for (const Name& name : namesA) {
    if (stringA == name.name) return static_cast<Type>(name.number);
  }
  throw ert_Error("%s: could not parse '%s'", functionA, stringA.c_str());
}

ebs_String readWord(esm_InStream& inA) {
  ebs_String word;
  word.readToken(inA);
  return word;
}

}  // namespace

ebs_String eim_string(eim_ImageType imageTypeA) {
  return nameOf(
      kImageTypes, imageTypeA,
      "ebs_String& operator<<( ebs_String& stringA, eim_ImageType imageTypeA "
      "): undefined image type");
}

ebs_String eim_string(eim_PixelAvgType pixelAvgTypeA) {
  return nameOf(kPixelAvgTypes, pixelAvgTypeA,
                "ebs_String& operator<<( ebs_String& stringA, eim_PixelAvgType "
                "pixelAvgTypeA ): undefined pixel average type");
}

ebs_String eim_string(eim_CompressionType compressionTypeA) {
  return nameOf(
      kCompressionTypes, compressionTypeA,
      "ebs_String& operator<<( ebs_String& stringA, eim_CompressionType "
      "compressionTypeA ): undefined compression type");
}

eim_PixelAvgType eim_pixelAvgType(const ebs_String& stringA) {
  return parse<eim_PixelAvgType>(
      kPixelAvgTypes, stringA,
      "const ebs_String& operator>>( const ebs_String& stringA, "
      "eim_PixelAvgType& pixelAvgTypeA )");
}

eim_CompressionType eim_compressionType(const ebs_String& stringA) {
  return parse<eim_CompressionType>(
      kCompressionTypes, stringA,
      "const ebs_String& operator>>( const ebs_String& stringA, "
      "eim_CompressionType& compressionTypeA )");
}

esm_OutStream& operator<<(esm_OutStream& outA, eim_PixelAvgType pixelAvgTypeA) {
  return outA << eim_string(pixelAvgTypeA).c_str();
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          eim_CompressionType compressionTypeA) {
  return outA << eim_string(compressionTypeA).c_str();
}

esm_InStream& operator>>(esm_InStream& inA, eim_PixelAvgType& pixelAvgTypeA) {
  pixelAvgTypeA = eim_pixelAvgType(readWord(inA));
  return inA;
}

esm_InStream& operator>>(esm_InStream& inA,
                         eim_CompressionType& compressionTypeA) {
  compressionTypeA = eim_compressionType(readWord(inA));
  return inA;
}

FACE_NAMESPACE_END
