#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_PIXELFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_PIXELFEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Features that look at the pixels of a window one by one, or at small parts of
// it. None of them knows windows by their sums.

// What they have in common. Self is the class derived from this one, and tells
// whether its data fit a window of so many pixels:
//
//   bool isConsistent(int64 pixelsA) const;
template <typename Self>
class vpf_TmplPixelFeature : public ebs_TmplRecord<Self, vpf_Feature> {
 public:
  // Raises also if the data contradict each other. Then the window is empty,
  // and so is what it sees.
  esm_InStream& read(esm_InStream& inA) override;

  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }

 protected:
  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
};

// Each pixel votes for a face where it is brighter than its threshold, else
// against it.
class vpf_PixelFeature : public vpf_TmplPixelFeature<vpf_PixelFeature> {
 public:
  FACE_CLASS_ID(vpf_PixelFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("thr arr = ", selfA.thresholdArrE);
    visitA("wgt arr = ", selfA.weightArrE);
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
  }

  bool isConsistent(int64 pixelsA) const;
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;

 private:
  ebs_FloatArr thresholdArrE;
  ebs_FloatArr weightArrE;
};

// Each pixel finds its activity in a table.
class vpf_NdpFeature : public vpf_TmplPixelFeature<vpf_NdpFeature> {
 public:
  FACE_CLASS_ID(vpf_NdpFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("h size =       ", selfA.tableSizeE);
    visitA("thr =          ", selfA.thresholdE);
    visitA("fac =          ", selfA.factorE);
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("wgt arr =      ", selfA.tablesE);
  }

  bool isConsistent(int64 pixelsA) const;
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;

 private:
  int32 tableSizeE = 0;
  float thresholdE = 0;
  float factorE = 0;
  ebs_FloatArr tablesE;
};

// Compares the window with a picture.
class vpf_LogisticFeature : public vpf_TmplPixelFeature<vpf_LogisticFeature> {
 public:
  FACE_CLASS_ID(vpf_LogisticFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("data =         ", selfA.pictureE);
    visitA("ffc =          ", selfA.factorE);
    visitA("sum =          ", selfA.sumE);
    visitA("thr =          ", selfA.thresholdE);
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("post fac =     ", selfA.outputFactorE);
  }

  bool isConsistent(int64 pixelsA) const;
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;

 private:
  ebs_ByteArr pictureE;
  float factorE = 0;  // Of the picture.
  float sumE = 0;     // Of its pixels, with that factor.
  float thresholdE = 0;
  float outputFactorE = 1;
};

// Each frequency of the window finds its activity in a table. Windows are
// squares whose sides are powers of two, at least 8.
class vpf_FourierFeature : public vpf_TmplPixelFeature<vpf_FourierFeature> {
 public:
  FACE_CLASS_ID(vpf_FourierFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("fac arr =      ", selfA.factorArrE);
    visitA("thr arr =      ", selfA.thresholdArrE);
    visitA("act arr =      ", selfA.tablesE);
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("tbl size =     ", selfA.tableSizeE);
  }

  bool isConsistent(int64 pixelsA) const;
  // One thread at a time.
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;

 private:
  ebs_FloatArr factorArrE;
  ebs_FloatArr thresholdArrE;
  ebs_FloatArr tablesE;
  int32 tableSizeE = 0;
  mutable ebs_Temporary<egc_FFT2D> fftE;
};

// Compares parts of the window with small pictures. How well each fits finds
// its activity in a table.
class vpf_GlpFeature : public vpf_TmplPixelFeature<vpf_GlpFeature> {
 public:
  FACE_CLASS_ID(vpf_GlpFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ptc arr =      ", selfA.picturesE);
    visitA("idx arr =      ", selfA.placeArrE);
    visitA("fac arr =      ", selfA.factorArrE);
    visitA("thr arr =      ", selfA.thresholdArrE);
    visitA("act arr =      ", selfA.tablesE);
    visitA("width =        ", selfA.widthE);
    visitA("height =       ", selfA.heightE);
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("tbl size =     ", selfA.tableSizeE);
  }

  bool isConsistent(int64 pixelsA) const;
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;

 private:
  // From -1 to 1. 0 where there is no contrast.
  float correlation(const uint8* pictureA, const vpf_Pixels& partA) const;

  ebs_ByteArr picturesE;   // One after the other.
  ebs_ShortArr placeArrE;  // Where each belongs, counted row by row.
  ebs_FloatArr factorArrE;
  ebs_FloatArr thresholdArrE;
  ebs_FloatArr tablesE;
  int32 widthE = 0;  // Of each picture.
  int32 heightE = 0;
  int32 tableSizeE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_PIXELFEATURE_H_
