#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PYRAMIDALIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PYRAMIDALIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"

FACE_NAMESPACE_BEGIN

// An image in several resolutions, each half as wide and high as the one
// before:
//
//   eim_PyramidalImage pyramid;
//   pyramid.depth(4);
//   pyramid = frame;
//   detect(pyramid.image(3));
//
// Takes byte, RGB and segmented images, whose sides halve without a rest, and
// becomes a pyramid of their class. Otherwise it answers for the first level;
// what changes that one renews the others. Data files cannot hold it.
class eim_PyramidalImage : public eim_Image {
 public:
  FACE_CLASS_ID(eim_PyramidalImage)

  // One level, an empty byte image.
  eim_PyramidalImage();
  eim_PyramidalImage(const eim_PyramidalImage& imageA) : eim_PyramidalImage() {
    *this = imageA;
  }

  int32 depth() const { return levelsE.size(); }
  // At most 31. The levels are undefined until the next assignment.
  void depth(int32 depthA);
  const eim_Image& image(int32 indexA) const;

  eim_PyramidalImage& operator=(const eim_PyramidalImage& imageA);
  eim_PyramidalImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;
  // Not implemented for two pyramids.
  bool operator==(const eim_Image& imageA) const override;
  using eim_Image::operator==;
  eim_PyramidalImage& operator+=(const eim_Image& imageA) override;
  eim_PyramidalImage& operator-=(const eim_Image& imageA) override;
  eim_PyramidalImage& operator*=(const eim_Image& imageA) override;

  int32 width() const override { return level(0).width(); }
  int32 height() const override { return level(0).height(); }
  int32 pixelCount() const override { return level(0).pixelCount(); }
  eim_ImageType type() const override {
    return eim_PYRAMIDAL_IMAGE | eim_BYTE_IMAGE;
  }
  eim_ImageType compositeType() const override { return eim_PYRAMIDAL_IMAGE; }
  void size(int32 widthA, int32 heightA) override;
  // Leaves one level.
  void free() override;

  bool ownData() const override { return level(0).ownData(); }
  int32 allocatedSize() const override { return level(0).allocatedSize(); }
  // These two are about the array of levels.
  bool exactSize() const override { return levelsE.exactSize; }
  void exactSize(bool exactSizeA) override { levelsE.exactSize = exactSizeA; }

  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  // Raise after the header.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

 private:
  // Creates it if need be.
  eim_Image& level(int32 indexA) const;
  // Raises unless the sides of the levels are whole numbers.
  void requireDivisible(int32 widthA, int32 heightA) const;
  void assignBase(const eim_Image& imageA);
  template <typename Operator>
  eim_PyramidalImage& calculate(const eim_Image& imageA, const char* functionA,
                                const Operator& operatorA);
  // Makes the other levels from the first one.
  void renewLevels();
  template <typename Image>
  void average();

  mutable ert_TmplArr<eim_ImagePtr> levelsE;
  ebs_ClassId levelClassE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PYRAMIDALIMAGE_H_
