#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPV_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"

FACE_NAMESPACE_BEGIN

// The JPV codec packs pictures of faces as JPEG does: blocks of 8 x 8 pixels
// become frequencies, of which the fine ones are kept roughly.
//
// How roughly, in steps: that of the mean is floor + base, and each frequency
// adds its factor. All have to be above a half. Whoever unpacks a picture needs
// the same values.
struct vpi_JpvQuality {
  float floor = 10;
  float factor = 7;
  float base = 40;
  // The part of the picture that counts: an ellipse, in percent of the one that
  // just fits in. Beyond it, steps are larger by this power of two.
  int32 radius = 100;
  int32 outDownExp = 0;
};

void vpi_jpvEncode(const eim_ByteImage& imageA, const vpi_JpvQuality& qualityA,
                   ebs_ByteArr& dataA);
void vpi_jpvEncode(const eim_UVByteImage& imageA,
                   const vpi_JpvQuality& qualityA, ebs_ByteArr& dataA);
// Take data from anywhere, and raise if it is damaged.
void vpi_jpvDecode(const ebs_ByteArr& dataA, const vpi_JpvQuality& qualityA,
                   eim_ByteImage& imageA);
void vpi_jpvDecode(const ebs_ByteArr& dataA, const vpi_JpvQuality& qualityA,
                   eim_UVByteImage& imageA);

// Makes the steps for a picture of a certain contrast right for this one, so
// that pale pictures lose no more than others. A contrast of 0 or less changes
// nothing.
void vpi_adjustToContrast(const eim_ByteImage& imageA, float refContrastA,
                          vpi_JpvQuality& qualityA);

// Pre-images and pre-cues each have classes of their own for the same codec.
template <typename Self>
class vpi_TmplJpvParam : public ebs_TmplRecord<Self>, public vpi_JpvQuality {
 public:
  template <typename Record, typename Visitor>
  static void forFields(Record& selfA, const Visitor& visitA) {
    visitA("floor =  ", selfA.floor);
    visitA("factor = ", selfA.factor);
    visitA("base =   ", selfA.base);
    visitA("radius = ", selfA.radius);
    visitA("out down exp = ", selfA.outDownExp);
  }
};

template <typename Self, typename Param>
class vpi_TmplJpv : public ebs_TmplRecord<Self> {
 public:
  template <typename Record, typename Visitor>
  static void forFields(Record& selfA, const Visitor& visitA) {
    visitA("param = ", selfA.param);
  }

  template <typename Image>
  void encode(const Image& imageA, ebs_ByteArr& dataA) const {
    vpi_jpvEncode(imageA, param, dataA);
  }
  template <typename Image>
  void decode(const ebs_ByteArr& dataA, Image& imageA) const {
    vpi_jpvDecode(dataA, param, imageA);
  }

  Param param;
};

class vpi_JpvParam : public vpi_TmplJpvParam<vpi_JpvParam> {
 public:
  FACE_CLASS_ID(vpi_JpvParam)
};

class vpi_Jpv : public vpi_TmplJpv<vpi_Jpv, vpi_JpvParam> {
 public:
  FACE_CLASS_ID(vpi_Jpv)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPV_H_
