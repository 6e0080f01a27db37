#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"

FACE_NAMESPACE_BEGIN

// Has a cue for every place of an image, and makes it when it is asked for:
//
//   const evc_Cue& eye = cueImage.cue(120.5f, 80);
//
// The next call may overwrite a cue that was handed out. Where points and cues
// come together, cue i belongs to point i; the order of the arguments tells
// which of them compares itself with the other.
class evc_CueImage : public evc_Cue {
 public:
  FACE_CLASS_ID(evc_CueImage)

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;
  virtual const evc_Cue& cue(float xA, float yA) const = 0;
  const evc_Cue& cue(const ets_Float2DVec& positionA) const {
    return cue(positionA.x, positionA.y);
  }

  // Whether its cues are of that class.
  virtual bool isCueClass(const ebs_ClassId& classIdA) const;
  // What extractCues() fills.
  virtual const ebs_ClassId& collectionClassId() const;
  // Anything but 0 if similarities at whole pixels must not be used again.
  virtual int32 cueImageFlag() const { return 0; }

  // The cues at all points.
  virtual evc_CueCollection& extractCues(
      const ege_Cluster2D& clusterA,
      evc_CueCollection& outCueCollectionA) const;

  using evc_Cue::disp;
  using evc_Cue::sim;
  float sim(float xA, float yA, const evc_Cue& cueA) const {
    return cue(xA, yA).sim(cueA);
  }
  float sim(const evc_Cue& cueA, float xA, float yA) const {
    return cueA.sim(cue(xA, yA));
  }
  float disp(float xA, float yA, const evc_Cue& cueA,
             ets_Float2DVec& vecA) const {
    return cue(xA, yA).disp(cueA, vecA);
  }
  float disp(const evc_Cue& cueA, float xA, float yA,
             ets_Float2DVec& vecA) const {
    return cueA.disp(cue(xA, yA), vecA);
  }
  ebs_FloatArr& simArr(const ege_Cluster2D& clusterA,
                       const evc_CueCollection& collA,
                       ebs_FloatArr& simArrA) const;
  ebs_FloatArr& simArr(const evc_CueCollection& collA,
                       const ege_Cluster2D& clusterA,
                       ebs_FloatArr& simArrA) const;
  ets_Float2DVecArr& dispArr(const ege_Cluster2D& clusterA,
                             const evc_CueCollection& collA,
                             ebs_FloatArr& simArrA,
                             ets_Float2DVecArr& vecArrA) const;
  ets_Float2DVecArr& dispArr(const evc_CueCollection& collA,
                             const ege_Cluster2D& clusterA,
                             ebs_FloatArr& simArrA,
                             ets_Float2DVecArr& vecArrA) const;
};

// Shares a cue image with other pointers.
class evc_CueImagePtr : public ert_TmplPtr<evc_CueImage> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;

  // Holds a new one of that class. Raises if it is none.
  evc_CueImagePtr& create(const ebs_ClassId& classIdA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEIMAGE_H_
