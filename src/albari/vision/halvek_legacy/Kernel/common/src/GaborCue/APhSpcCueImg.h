#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_APHSPCCUEIMG_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_APHSPCCUEIMG_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/SpcTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

// Computes jets only where they are asked for, which is best for the few places
// of a face:
//
//   egc_APhSpcCueImg cueImage;
//   cueImage.init(frame, param);
//   cueImage.extractCues(face.cluster2D(), jets);
//
// Takes byte images whose sides are multiples of 8. Neither copies nor files
// get the image.
class egc_APhSpcCueImg : public ebs_TmplRecord<egc_APhSpcCueImg, evc_CueImage> {
 public:
  FACE_CLASS_ID(egc_APhSpcCueImg)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};

  egc_APhSpcCueImg() = default;
  egc_APhSpcCueImg(const egc_APhSpcCueImg&) : egc_APhSpcCueImg() {}
  egc_APhSpcCueImg& operator=(const egc_APhSpcCueImg&) { return *this; }
  void free() override { pyramidE.free(); }

  void init(const eim_Image& imageA, const egc_GaborParam& gaborParamA);

  int32 width() const override { return pyramidE.width(); }
  int32 height() const override { return pyramidE.height(); }
  const egc_APhCue& cue(float xA, float yA) const override {
    return trafoE.jet({xA, yA}, pyramidE);
  }
  using evc_CueImage::cue;
  // Only some components, and the others 0. It has not length 1.
  const egc_APhCue& cueRange(const ets_Float2DVec& positionA, int32 beginA,
                             int32 countA) const {
    return trafoE.jetRange(positionA, pyramidE, beginA, countA);
  }

  bool isCueClass(const ebs_ClassId& classIdA) const override;
  const ebs_ClassId& collectionClassId() const override;
  // Into any collection of jets.
  evc_CueCollection& extractCues(
      const ege_Cluster2D& clusterA,
      evc_CueCollection& outCueCollectionA) const override;

 private:
  eim_PyramidalImage pyramidE;
  egc_SpcTrafo trafoE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_APHSPCCUEIMG_H_
