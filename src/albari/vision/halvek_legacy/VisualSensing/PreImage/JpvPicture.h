#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPVPICTURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPVPICTURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/CheckedRecord.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Jpv.h"

FACE_NAMESPACE_BEGIN

// What creators of such pictures let their users choose.
template <typename Param>
struct vpi_JpvSettings {
  float uvScale = 1;  // The size of the colour, relative to the brightness.
  Param yParam;
  Param uvParam;
  float yRefContrast = -1;  // See vpi_adjustToContrast().
};

// The brightness of an image, or null if it is neither a byte image nor a
// segmented one.
const eim_ByteImage* vpi_grayOf(const eim_Image& imageA);

// The colour of an image, if it has any and it is wanted, else null. Raises in
// the name of a function unless each pixel has its own.
const eim_UVByteImage* vpi_colorOf(const eim_Image& imageA, bool wantedA,
                                   const char* functionA);

// Makes an image so many times as large.
void vpi_resize(const eim_UVByteImage& imageA, float scaleA, int32 widthA,
                int32 heightA, bool coordAdjustA, eim_UVByteImage& resizedA);

// A picture in the form of the JPV codec, whole or as a crop of a face.
template <typename Self, typename Base, typename Param>
class vpi_TmplJpvPicture : public vpi_TmplCheckedRecord<Self, Base> {
 public:
  using vpi_TmplCheckedRecord<Self, Base>::operator=;

  int32 width() const override { return widthE; }
  int32 height() const override { return heightE; }
  bool hasByteImage() const override { return true; }
  void getByteImage(eim_ByteImage& imageA) const override {
    vpi_jpvDecode(yDataE, yParamE, imageA);
  }
  bool hasUVByteImage() const override { return uvDataE.size() > 0; }
  void getUVByteImage(eim_UVByteImage& imageA) const override {
    if (!hasUVByteImage()) return Base::getUVByteImage(imageA);
    if (uvScaleE == 1) return vpi_jpvDecode(uvDataE, uvParamE, imageA);
    eim_UVByteImage scaled;
    vpi_jpvDecode(uvDataE, uvParamE, scaled);
    vpi_resize(scaled, 1 / uvScaleE, widthE, heightE, coordAdjustE, imageA);
  }

  void check() const {
    // No picture takes less.
    const bool fits = widthE >= 0 && heightE >= 0 &&
                      int64{widthE} * heightE <= int64{256} * yDataE.size();
    if (fits && (uvScaleE > 0 || uvDataE.size() == 0)) return;
    throw ert_Error("void %s::check() const:\n%s", this->classId().name,
                    fits ? "uv scale is not above 0"
                         : "width and height do not fit to y data");
  }

 protected:
  // Without colour for null; else it already has its scale.
  void encode(const eim_ByteImage& imageA, const eim_UVByteImage* colorPtrA,
              const vpi_JpvSettings<Param>& settingsA) {
    widthE = imageA.width();
    heightE = imageA.height();
    uvScaleE = settingsA.uvScale;
    yParamE = settingsA.yParam;
    uvParamE = settingsA.uvParam;
    vpi_adjustToContrast(imageA, settingsA.yRefContrast, yParamE);
    vpi_jpvEncode(imageA, yParamE, yDataE);
    uvDataE.clear();
    if (colorPtrA != nullptr) vpi_jpvEncode(*colorPtrA, uvParamE, uvDataE);
    check();
  }
  // Once all else is set.
  void updateBinarySize() {
    binarySizeE = 0;
    ebs_ByteArr bytes;
    this->writeBytes(bytes, esm_IO_BINARY);
    binarySizeE = bytes.size();
  }

  int32 widthE = 0;
  int32 heightE = 0;
  int32 binarySizeE = 0;
  ebs_ByteArr yDataE;
  ebs_ByteArr uvDataE;
  float uvScaleE = 1;
  Param yParamE;
  Param uvParamE;
  bool coordAdjustE = false;  // Of the pixels that the colour is scaled by.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_JPVPICTURE_H_
