#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_STEREOIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_STEREOIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"

FACE_NAMESPACE_BEGIN

// A left and a right image of the same class and size. What can be done with it
// happens to both; it answers for the left one. Halves are no pairs themselves.
class eim_StereoImage : public eim_Image {
 public:
  FACE_CLASS_ID(eim_StereoImage)

  // Of byte images.
  eim_StereoImage() = default;
  // The type may be that of the pair or that of its halves.
  explicit eim_StereoImage(eim_ImageType typeA);
  eim_StereoImage(const eim_StereoImage& imageA);
  // With halves of the same classes. Assignment converts to those that are
  // here.
  ebs_ObjectPtr clone() const override;

  // Halves that do not exist yet are created.
  eim_Image& left() const { return half(leftE); }
  eim_Image& right() const { return half(rightE); }

  eim_StereoImage& operator=(const eim_StereoImage& imageA);
  // Takes only pairs.
  eim_StereoImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;
  // Not implemented for two pairs of the same type.
  bool operator==(const eim_Image& imageA) const override;
  using eim_Image::operator==;
  // Of pairs the halves, of other images the same with both halves.
  eim_StereoImage& operator+=(const eim_Image& imageA) override;
  eim_StereoImage& operator-=(const eim_Image& imageA) override;
  eim_StereoImage& operator*=(const eim_Image& imageA) override;

  int32 width() const override { return left().width(); }
  int32 height() const override { return left().height(); }
  int32 pixelCount() const override { return left().pixelCount(); }
  eim_ImageType type() const override;
  eim_ImageType compositeType() const override { return eim_STEREO_IMAGE; }
  void size(int32 widthA, int32 heightA) override;
  void free() override;

  bool ownData() const override { return left().ownData(); }
  int32 allocatedSize() const override { return left().allocatedSize(); }
  bool exactSize() const override { return left().exactSize(); }
  void exactSize(bool exactSizeA) override;

  // Side by side.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

 private:
  eim_Image& half(eim_ImagePtr& halfPtrA) const;

  mutable eim_ImagePtr leftE;
  mutable eim_ImagePtr rightE;
  eim_ImageType halfTypeE = eim_BYTE_IMAGE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_STEREOIMAGE_H_
