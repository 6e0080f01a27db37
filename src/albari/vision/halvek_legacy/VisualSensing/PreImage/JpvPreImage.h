#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPVPREIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPVPREIMAGE_H_

#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPicture.h"

FACE_NAMESPACE_BEGIN

// A whole picture, packed to a small part of its size:
//
//   const vpi_JpvPreImageCreator creator;
//   const ebs_ObjectRef packed = creator.createPreImage(photo);
//   packed.object<eim_PreImage>().getImage(seenAgain);
class vpi_JpvPreImage
    : public vpi_TmplJpvPicture<vpi_JpvPreImage, eim_PreImage, vpi_JpvParam> {
 public:
  FACE_CLASS_ID(vpi_JpvPreImage)
  static constexpr ebs_RecordTraits kRecord{101};
  static constexpr int32 kCheckedSince = 100;
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =       ", selfA.widthE);
    visitA("height =      ", selfA.heightE);
    visitA("binary size = ", selfA.binarySizeE);
    visitA("y data =      ", selfA.yDataE);
    visitA("uv data =     ", selfA.uvDataE);
    visitA("uv scale =    ", selfA.uvScaleE);
    visitA("y param =     ", selfA.yParamE);
    visitA("uv param =    ", selfA.uvParamE);
    visitA("filter warp coord adjust = ", selfA.coordAdjustE, 101);
  }
  using vpi_TmplJpvPicture::operator=;

  // In bytes.
  int32 binarySize() const { return binarySizeE; }

  // Packs an image, with colour unless that is null. It is scaled here, too.
  void encode(const eim_ByteImage& imageA, const eim_UVByteImage* colorPtrA,
              vpi_JpvSettings<vpi_JpvParam> settingsA, bool coordAdjustA);
};

class vpi_JpvPreImageCreator
    : public ebs_TmplRecord<vpi_JpvPreImageCreator, eim_PreImageCreator>,
      public vpi_JpvSettings<vpi_JpvParam> {
 public:
  FACE_CLASS_ID(vpi_JpvPreImageCreator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("allow color =  ", selfA.allowColor);
    visitA("uv scale = ", selfA.uvScale);
    visitA("y param =  ", selfA.yParam);
    visitA("uv param = ", selfA.uvParam);
    visitA("y ref contrast = ", selfA.yRefContrast);
    visitA("filter warp coord adjust = ", selfA.coordAdjust, 101);
  }

  // Text may have or lack the last field, whatever its version.
  esm_InStream& read(esm_InStream& inA) override;

  const ebs_ClassId& preImageClassId() const override {
    return vpi_JpvPreImage::staticClassId();
  }
  // Takes byte and segmented images and those of RGB.
  void createPreImage(const eim_Image& imageA,
                      eim_PreImage& preImageA) const override;
  void createPreImage(const char* fileNameA,
                      eim_PreImage& preImageA) const override;
  using eim_PreImageCreator::createPreImage;

  bool allowColor = true;
  bool coordAdjust = false;  // See eim_filterWarp().
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPVPREIMAGE_H_
