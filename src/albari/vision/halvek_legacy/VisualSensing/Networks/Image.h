#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_IMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_IMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/ImageSize.h"

FACE_NAMESPACE_BEGIN

// What networks read and write: maps of numbers, either floats or signed bytes
// that share an exponent. Both give networks the same types and operations, so
// that most layers are told once.

// Raises for sizes that no map has, such as those of damaged files. So does
// init() below.
void vin_requireMapSize(const vin_ImageSize& sizeA);

// A map of floats.
class vin_Image : public eim_FloatImage {
 public:
  FACE_CLASS_ID(vin_Image)
  using Sum = float;  // Of products.

  vin_Image() = default;
  vin_Image(const vin_ImageSize& sizeA, float valueA) { init(sizeA, valueA); }
  vin_Image(const vin_Image&) = default;

  vin_Image& operator=(const vin_Image&) = default;
  using eim_FloatImage::operator=;
  // By size and numbers.
  bool operator==(const ebs_Object& objectA) const override;

  void init(const vin_ImageSize& sizeA, float valueA);
  // Row by row. Raises unless there are just enough.
  void fromVec(const ets_FloatVec& vecA, const vin_ImageSize& sizeA);
  void copyToVec(ets_FloatVec& vecA) const;
};

// A map of signed bytes, each of which stands for itself times 2 to the
// exponent.
class vin_Int8Image : public ebs_Object, public eim_TmplImage<int8> {
 public:
  FACE_CLASS_ID(vin_Int8Image)
  using Sum = int32;

  vin_Int8Image() = default;
  vin_Int8Image(const vin_ImageSize& sizeA, int8 valueA, int32 expA = 0) {
    init(sizeA, valueA, expA);
  }
  vin_Int8Image(const vin_Int8Image&) = default;

  vin_Int8Image& operator=(const vin_Int8Image&) = default;
  // Takes float maps, too, with the exponent that suits them best.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { clear(); }

  void init(const vin_ImageSize& sizeA, int8 valueA, int32 expA = 0);
  // Rounds to the nearest, ties to even, and stops at the limits.
  void import(const eim_FloatImage& imageA, int32 expA);
  // Brings the largest magnitude between 63.5 and 127. Zeros have exponent 0;
  // what is not finite raises.
  void import(const eim_FloatImage& imageA);
  void copyToVec(ets_FloatVec& vecA) const;

  int32 exp = 0;
};

// Integers that the map can hold, of any.
int8 vin_saturate(int64 valueA);
int8 vin_saturate(double valueA);  // To the nearest, ties to even.

// The weights of a layer: a map for each value that it gives.
template <typename Self, typename Image>
class vin_TmplImageArr : public ebs_TmplRecord<Self>,
                         public ert_TmplArr<Image> {
 public:
  // Takes a collection of maps, too. Elements without one are empty.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { ert_TmplArr<Image>::clear(); }
};

class vin_Int8ImageArr
    : public vin_TmplImageArr<vin_Int8ImageArr, vin_Int8Image> {
 public:
  FACE_CLASS_ID(vin_Int8ImageArr)
  using vin_TmplImageArr::operator=;
};

class vin_ImageArr : public vin_TmplImageArr<vin_ImageArr, vin_Image> {
 public:
  FACE_CLASS_ID(vin_ImageArr)
  using vin_TmplImageArr::operator=;

  // Of all numbers; 0 without any.
  float min() const;
  float max() const;
  bool hasNaN() const;
  // Each map with the exponent that suits it.
  vin_Int8ImageArr quantized() const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_IMAGE_H_
