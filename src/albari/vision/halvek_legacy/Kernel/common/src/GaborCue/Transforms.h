/*
 * Declares a family of transforms in layers. The base template holds the wavelets and does what
 * all have in common: storing, comparing, and checking the cue image before fill() does the work.
 * A second template adds an engine with kernels and a spectrum, which is set up when an image
 * needs it. The classes at the end mainly choose a cue image and fill it.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRANSFORMS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRANSFORMS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FrqTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/PyrCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Trafo.h"

FACE_NAMESPACE_BEGIN

// The transforms from images to cue images, one for each class of these.
// egc_createTrafo() chooses one.

template <typename Self, typename CueImg>
class egc_TmplTrf : public ebs_TmplRecord<Self, egc_Trafo> {
 public:
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  // As errors show it.
  static constexpr const char* kImageArgument = "const eim_Image& imageA";
  // Trf is the class of the object visited, so a derived class can pass itself on to this list.
  template <typename Trf, typename Visitor>
  static void forFields(Trf& selfA, const Visitor& visitA) {
    visitA("gabor param = ", selfA.gaborParamE);
  }

  bool equals(const ebs_Object& objectA) const override {
    const auto* const trf = ebs_cast<Self>(objectA);
    return trf != nullptr && gaborParamE == trf->gaborParamE;
  }
  void setGaborParam(const egc_GaborParam& gaborParamA) override {
    gaborParamE = gaborParamA;
  }

  // Tells callers which cue image to create, since transform() refuses any other class.
  const ebs_ClassId& cueImageClassId() const override {
    return CueImg::staticClassId();
  }
  evc_CueImage& transform(const eim_Image& imageA,
                          evc_CueImage& outCueImageA) const override;

 protected:
  // Gets a cue image that may still hold another picture and has to set it up anew. It may raise
  // halfway, as transform() then empties the cue image.
  virtual void fill(const eim_Image& imageA, CueImg& outA) const = 0;

  egc_GaborParam gaborParamE;
};

// Those that go by the spectrum take square images whose sides are powers of
// two.
template <typename Self, typename CueImg>
class egc_TmplFrqTrf : public egc_TmplTrf<Self, CueImg> {
 public:
  // Transforms that are set up for images of different widths differ.
  bool equals(const ebs_Object& objectA) const override;
  // Both this and setGaborParam() reset the engine, whose kernels are made from the wavelets.
  esm_InStream& read(esm_InStream& inA) override;
  void setGaborParam(const egc_GaborParam& gaborParamA) override;

 protected:
  // Is set up with the first image, and again when the wavelets change.
  struct Engine {
    Engine() = default;
    // Copies nothing, so the copy of a transform starts without kernels and sets itself up with
    // its first image.
    Engine(const Engine&) {}
    Engine& operator=(const Engine&) {
      // Drops the own kernels and takes none from the other engine, so assigning Engine() is a
      // reset. The spectrum may stay, because engine() overwrites it before anybody reads it.
      trafo.free();
      return *this;
    }

    egc_FrqTrafo trafo;
    eim_ComplexImage spectrum;
  };

  // Of this image.
  const Engine& engine(const eim_Image& imageA) const;

 private:
  // Changes while transform() is const, so one transform must not work on two images at the same
  // time.
  mutable Engine engineE;
};

class egc_AbsHomTrf : public egc_TmplFrqTrf<egc_AbsHomTrf, egc_AbsHomCueImg> {
 public:
  FACE_CLASS_ID(egc_AbsHomTrf)

 protected:
  void fill(const eim_Image& imageA, egc_AbsHomCueImg& outA) const override;
};

class egc_APhHomTrf : public egc_TmplFrqTrf<egc_APhHomTrf, egc_APhHomCueImg> {
 public:
  FACE_CLASS_ID(egc_APhHomTrf)

 protected:
  void fill(const eim_Image& imageA, egc_APhHomCueImg& outA) const override;
};

class egc_AbsPyrTrf : public egc_TmplFrqTrf<egc_AbsPyrTrf, egc_AbsPyrCueImg> {
 public:
  FACE_CLASS_ID(egc_AbsPyrTrf)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    // This forFields() hides the inherited one, so without the call visitors would miss the
    // wavelets.
    egc_TmplFrqTrf::forFields(selfA, visitA);
    visitA("sub pixel precision = ", selfA.subPixelPrecisionE);
  }

  bool equals(const ebs_Object& objectA) const override;
  // Leaves the engine alone, because the kernels don't depend on it. fill() passes the flag on to
  // the cue image.
  void setSubPixelPrecision(bool onA) override { subPixelPrecisionE = onA; }

 protected:
  void fill(const eim_Image& imageA, egc_AbsPyrCueImg& outA) const override;

 private:
  bool subPixelPrecisionE = false;
};

class egc_APhPyrTrf : public egc_TmplFrqTrf<egc_APhPyrTrf, egc_APhPyrCueImg> {
 public:
  FACE_CLASS_ID(egc_APhPyrTrf)

 protected:
  void fill(const eim_Image& imageA, egc_APhPyrCueImg& outA) const override;
};

// Leaves the work to the cue image.
class egc_APhSpcTrf : public egc_TmplTrf<egc_APhSpcTrf, egc_APhSpcCueImg> {
 public:
  FACE_CLASS_ID(egc_APhSpcTrf)
  static constexpr const char* kImageArgument = "const eim_Image&";

 protected:
  void fill(const eim_Image& imageA, egc_APhSpcCueImg& outA) const override {
    // Needs no engine, so this class derives from the first template and takes no part in
    // comparing widths.
    outA.init(imageA, gaborParamE);
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRANSFORMS_H_
