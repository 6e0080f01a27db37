#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_PRECUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_PRECUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"

FACE_NAMESPACE_BEGIN

// What is kept of a face until somebody wants the cue: small, and without
// having decided which kind of cue it will be.
class evc_PreCue : public ebs_TmplInterface<evc_PreCue, eim_PreImage> {
 public:
  FACE_CLASS_ID(evc_PreCue)

  virtual int32 binarySize() const = 0;
  virtual int32 id() const = 0;
  virtual bool preCueFlag() const { return false; }
  // The face that was stored with it. Raises if there is none.
  virtual void getGraph(egp_SpatialGraph& graphA) const;
};

// Makes pre-cues of one class.
class evc_PreCueCreator : public ebs_TmplInterface<evc_PreCueCreator> {
 public:
  FACE_CLASS_ID(evc_PreCueCreator)

  virtual const ebs_ClassId& preCueClassId() const = 0;
  // Of the face that the graph marks in the image.
  virtual void createPreCue(const eim_Image& imageA,
                            const egp_SpatialGraph& graphA, int32 idA,
                            evc_PreCue& preCueA) const = 0;
  ebs_ObjectRef createPreCue(const eim_Image& imageA,
                             const egp_SpatialGraph& graphA, int32 idA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_PRECUE_H_
