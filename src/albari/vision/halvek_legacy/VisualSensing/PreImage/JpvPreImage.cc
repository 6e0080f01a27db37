/*
 * Packs the brightness and colour of an image into a pre-image, and reads the settings for doing
 * so. The creator reduces its input to a grey image and an optional colour one, then hands both to
 * vpi_JpvPreImage::encode() with itself as the settings. That shrinks the colour, lets the base
 * class pack both and measures the binary size last, as the size covers the other fields.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPreImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"

FACE_NAMESPACE_BEGIN

void vpi_JpvPreImage::encode(const eim_ByteImage& imageA,
                             const eim_UVByteImage* colorPtrA,
                             vpi_JpvSettings<vpi_JpvParam> settingsA,
                             bool coordAdjustA) {
  // Colour is not enlarged: a scale of 2 becomes 1, and the capped value is what the base class
  // stores for unpacking.
  settingsA.uvScale = std::min(settingsA.uvScale, 1.f);
  coordAdjustE = coordAdjustA;
  eim_UVByteImage scaled;
  if (colorPtrA != nullptr && settingsA.uvScale < 1) {
    // A side of 4 at a scale of 0.1 rounds to 0 and is raised to 1, but a side of 0 stays 0.
    const auto resized = [&](int32 side) {  // Some colour has to be left.
      return std::max(
          std::min(side, 1),
          ebs_roundToInt32(settingsA.uvScale * static_cast<float>(side)));
    };
    vpi_resize(*colorPtrA, settingsA.uvScale, resized(colorPtrA->width()),
               resized(colorPtrA->height()), coordAdjustA, scaled);
    colorPtrA = &scaled;
  }
  vpi_TmplJpvPicture::encode(imageA, colorPtrA, settingsA);
  updateBinarySize();
}

esm_InStream& vpi_JpvPreImageCreator::read(esm_InStream& inA) {
  eim_PreImageCreator::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    // Text is asked for the label of a later field, so an old version may still have it; binary
    // data goes by the version alone. A field that is not there keeps its value.
    const bool isThere = inA.isText() && sinceA > 0 ? ebs_hasField(inA, labelA)
                                                    : version >= sinceA;
    if (isThere) ebs_FieldReader{inA}(labelA, fieldA);
  });
  return inA;
}

void vpi_JpvPreImageCreator::createPreImage(const eim_Image& imageA,
                                            eim_PreImage& preImageA) const {
  constexpr char kFunction[] =
      "void vpi_JpvPreImageCreator::createPreImage( const eim_Image& imageA, "
      "eim_PreImage& preImageA ) const";
  // The segmented copy is no RGB image, so this calls itself only once.
  if (ebs_cast<eim_RGBByteImage>(imageA) != nullptr) {
    createPreImage(eim_SegmLCByteImage(imageA), preImageA);
    return;
  }
  auto* const preImage = ebs_cast<vpi_JpvPreImage>(preImageA);
  if (preImage == nullptr) {
    throw ert_Error("%s:\nincorrect preImageA (%s)", kFunction,
                    preImageA.classId().name);
  }
  const eim_ByteImage* const gray = vpi_grayOf(imageA);
  if (gray == nullptr) {
    throw ert_Error("%s:\nunsupported imageA (%s)", kFunction,
                    imageA.classId().name);
  }
  preImage->encode(*gray, vpi_colorOf(imageA, allowColor, kFunction), *this,
                   coordAdjust);
}

void vpi_JpvPreImageCreator::createPreImage(const char* fileNameA,
                                            eim_PreImage& preImageA) const {
  eim_SegmLCByteImage image;
  image.readFile(fileNameA);
  createPreImage(image, preImageA);
}

FACE_NAMESPACE_END
