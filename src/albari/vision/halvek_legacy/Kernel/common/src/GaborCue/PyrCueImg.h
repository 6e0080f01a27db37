#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_PYRCUEIMG_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_PYRCUEIMG_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

// Has an image of responses for each wavelet, the smaller the slower its wave
// is, and puts jets of length 1 together from their neighbouring pixels. Their
// sides are powers of two; what lies outside repeats them. The wavelets have to
// be sorted.
template <typename Self, typename Jet, typename Image>
class egc_TmplPyrCueImg : public evc_CueImage {
 public:
  ebs_Object& operator=(const ebs_Object& objectA) override;

  void init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA);
  // The responses of a wavelet. Raises for a size that does not fit.
  void setImage(int32 indexA, const Image& imageA);

  int32 width() const override { return widthE; }
  int32 height() const override { return widthE; }
  bool isCueClass(const ebs_ClassId& classIdA) const override {
    return classIdA.isDerivedFrom(Jet::staticClassId());
  }
  const egc_GaborParam& gaborParam() const { return cueE.gaborParam; }

 protected:
  // The four pixels around a place, and how far it is from the first to the
  // others.
  struct Cell {
    int32 x0, y0, x1, y1;
    int32 tx, ty;  // Of 2 to the power of bits.
    int32 bits;
  };

  // In units of 1 / 2^fractionBitsA pixels.
  int64 toFixed(float valueA, int32 fractionBitsA) const;
  Cell cell(int32 indexA, int64 xA, int64 yA, int32 fractionBitsA) const;
  template <typename Abs>
  static float interpolate(const Image& imageA, const Cell& cellA,
                           const Abs& absA);

  // How files begin, and how they end. The first leaves room for the images.
  void writeHead(esm_OutStream& outA) const;
  void readHead(esm_InStream& inA);
  void writeImages(esm_OutStream& outA) const;
  void readImages(esm_InStream& inA);

  int32 widthE = 0;
  std::vector<Image> imagesE;
  std::vector<int32> levelsE;  // How often each was halved.
  mutable Jet cueE;
};

class egc_AbsPyrCueImg
    : public egc_TmplPyrCueImg<egc_AbsPyrCueImg, egc_AbsCue, eim_FloatImage> {
 public:
  FACE_CLASS_ID(egc_AbsPyrCueImg)
  using egc_TmplPyrCueImg::operator=;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  const egc_AbsCue& cue(float xA, float yA) const override;
  using evc_CueImage::cue;
  const ebs_ClassId& collectionClassId() const override;
  int32 cueImageFlag() const override { return subPixelPrecision; }
  // Into an egc_AbsHomCueArr.
  evc_CueCollection& extractCues(
      const ege_Cluster2D& clusterA,
      evc_CueCollection& outCueCollectionA) const override;

  // Whether places between pixels count, and not only the nearest one.
  bool subPixelPrecision = false;
};

// At the nearest pixel.
class egc_APhPyrCueImg : public egc_TmplPyrCueImg<egc_APhPyrCueImg, egc_APhCue,
                                                  eim_AbsPhaseImage> {
 public:
  FACE_CLASS_ID(egc_APhPyrCueImg)
  using egc_TmplPyrCueImg::operator=;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // With the frequencies by which phases turn from pixel to pixel.
  void init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA,
            const ets_Float2DVecArr& kOffsetArrA);

  const egc_APhCue& cue(float xA, float yA) const override;
  using evc_CueImage::cue;
  const ebs_ClassId& collectionClassId() const override;
  // Not implemented.
  evc_CueCollection& extractCues(
      const ege_Cluster2D& clusterA,
      evc_CueCollection& outCueCollectionA) const override;

 private:
  ets_Float2DVecArr kOffsetArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_PYRCUEIMG_H_
