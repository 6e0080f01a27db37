/*
 * Keeps a jet for each pixel of an image, either as magnitudes or as magnitudes and phases. init()
 * makes room, jet() lets the jets be filled in, and cue() then reads them at any place. The shared
 * template holds the size, the jets and the wrapping of places; the two classes differ in what
 * they do with the part of a pixel that rounding drops. Jets come back by reference to buffers
 * that the next look-up may overwrite, so copy what has to last.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_HOMCUEIMG_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_HOMCUEIMG_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

// Has the jets of all pixels, ready to be looked up. What lies outside repeats
// the image.
template <typename Self, typename Arr>
class egc_TmplHomCueImg : public ebs_TmplRecord<Self, evc_CueImage> {
 public:
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  esm_InStream& read(esm_InStream& inA) override;

  // Leaves the jets undefined; fill each one through jet() before asking cue() for it.
  void init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA);
  int32 width() const override { return widthE; }
  int32 height() const override { return heightE; }
  const ebs_ClassId& collectionClassId() const override {
    return Arr::staticClassId();
  }

  // Points at gaborParam().size() components to be written. Places are not wrapped here: xA and yA
  // must lie within the image. With a width of 10, (3, 2) is jet 23.
  typename Arr::Component* jet(int32 xA, int32 yA) {
    return cueArrE.jet(yA * widthE + xA);
  }
  const egc_GaborParam& gaborParam() const { return cueArrE.gaborParam(); }

 protected:
  int32 nearestIndex(float xA, float yA) const;

  // widthE * heightE is the number of jets in cueArrE; nearestIndex() relies on this to stay
  // within the array.
  int32 widthE = 0;
  int32 heightE = 0;
  Arr cueArrE;  // Row by row.
};

// Magnitudes, those of the nearest pixel.
class egc_AbsHomCueImg
    : public egc_TmplHomCueImg<egc_AbsHomCueImg, egc_AbsHomCueArr> {
 public:
  FACE_CLASS_ID(egc_AbsHomCueImg)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =       ", selfA.widthE);
    visitA("height =      ", selfA.heightE);
    visitA("cue arr = ", selfA.cueArrE);
  }

  const egc_AbsCue& cue(float xA, float yA) const override {
    return cueArrE.cue(nearestIndex(xA, yA));
  }
  using evc_CueImage::cue;
  bool isCueClass(const ebs_ClassId& classIdA) const override;
  int32 cueImageFlag() const override { return 1; }
  // Into an egc_AbsHomCueArr.
  evc_CueCollection& extractCues(
      const ege_Cluster2D& clusterA,
      evc_CueCollection& outCueCollectionA) const override;
};

// Magnitudes and phases, which are turned to the very place.
class egc_APhHomCueImg
    : public egc_TmplHomCueImg<egc_APhHomCueImg, egc_APhHomCueArr> {
 public:
  FACE_CLASS_ID(egc_APhHomCueImg)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =   ", selfA.widthE);
    visitA("height =  ", selfA.heightE);
    visitA("cue arr = ", selfA.cueArrE);
  }

  const egc_APhCue& cue(float xA, float yA) const override;
  using evc_CueImage::cue;
  bool isCueClass(const ebs_ClassId& classIdA) const override;
  // Not implemented.
  evc_CueCollection& extractCues(
      const ege_Cluster2D& clusterA,
      evc_CueCollection& outCueCollectionA) const override;

 private:
  // Holds the turned jet that cue() returns for places between pixels. It changes in a const
  // method, so threads must not look up jets in the same image at once.
  mutable egc_APhCue cueE;
};

// For the images of magnitudes: fills an egc_AbsHomCueArr, and raises for other
// collections.
evc_CueCollection& egc_extractAbsCues(const evc_CueImage& cueImageA,
                                      const egc_GaborParam& gaborParamA,
                                      const ege_Cluster2D& clusterA,
                                      evc_CueCollection& outCueCollectionA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_HOMCUEIMG_H_
