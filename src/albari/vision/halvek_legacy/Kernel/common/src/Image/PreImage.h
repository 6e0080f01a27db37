#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PREIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PREIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

class eim_ByteImage;
class eim_RGBByteImage;
class eim_SegmLCByteImage;
class eim_UVByteImage;

// An image in a form that some algorithm prepared, which can turn back into
// images: into brightness or colour or both, as far as it has them.
//
// Any two pre-images are equal unless their classes compare more.
class eim_PreImage : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_PreImage)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  virtual eim_PreImage& operator=(const eim_PreImage&) { return *this; }
  bool operator==(const ebs_Object& objectA) const override;

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;

  virtual bool hasByteImage() const { return false; }
  virtual void getByteImage(eim_ByteImage& imageA) const;
  virtual bool hasUVByteImage() const { return false; }
  virtual void getUVByteImage(eim_UVByteImage& imageA) const;
  // These need brightness. Without colour they are gray.
  virtual void getSegmLCByteImage(eim_SegmLCByteImage& imageA) const;
  virtual void getRGBByteImage(eim_RGBByteImage& imageA) const;
  // Into an image of one of these classes.
  virtual void getImage(eim_Image& imageA) const;

 protected:
  eim_PreImage() = default;
  eim_PreImage(const eim_PreImage&) = default;
};

// Makes pre-images of one class.
class eim_PreImageCreator : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_PreImageCreator)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  virtual eim_PreImageCreator& operator=(const eim_PreImageCreator&) {
    return *this;
  }
  bool operator==(const ebs_Object& objectA) const override;

  virtual const ebs_ClassId& preImageClassId() const = 0;

  virtual void createPreImage(const eim_Image& imageA,
                              eim_PreImage& preImageA) const = 0;
  virtual ebs_ObjectRef createPreImage(const eim_Image& imageA) const;
  // Of the image in a file.
  virtual void createPreImage(const char* fileNameA,
                              eim_PreImage& preImageA) const = 0;
  virtual ebs_ObjectRef createPreImage(const char* fileNameA) const;

 protected:
  eim_PreImageCreator() = default;
  eim_PreImageCreator(const eim_PreImageCreator&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PREIMAGE_H_
