/*
 * Lets creators of feature vectors ask for cues by index, whether these are stored or computed. A
 * model tells its size and hands out cues by value, and the jet sizes follow from these. A list
 * holds its cues itself, while a symmetric model asks its base model and mirrors every second
 * answer. Creators take either kind through setCueModel.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEMODEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEMODEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueInfo.h"

FACE_NAMESPACE_BEGIN

// The cues by which faces are described, in the order of the features.
class vfv_CueModel : public ebs_TmplInterface<vfv_CueModel> {
 public:
  FACE_CLASS_ID(vfv_CueModel)

  virtual int32 size() const = 0;
  // Gives a copy that the caller may change. Indices run from 0 to size() - 1.
  virtual vfv_CueInfo cue(int32 indexA) const = 0;

  // Makes a whole cue just to measure it, so keep the result where it is needed often.
  int32 jetSize(int32 indexA) const { return cue(indexA).jetSize(); }
  int32 totalJetSize() const;
};

class vfv_CueInfoList : public ebs_TmplRecord<vfv_CueInfoList, vfv_CueModel> {
 public:
  FACE_CLASS_ID(vfv_CueInfoList)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    // The label is part of the text form; another one would no longer match existing files.
    visitA("list = ", selfA.list);
  }

  int32 size() const override { return list.size(); }
  vfv_CueInfo cue(int32 indexA) const override {
    return list.elementAs<vfv_CueInfo>(indexA);
  }

  ebs_ObjectList list;
};

// Another model with the mirror image of each cue behind it.
class vfv_SymCueModel : public ebs_TmplRecord<vfv_SymCueModel, vfv_CueModel> {
 public:
  FACE_CLASS_ID(vfv_SymCueModel)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("base model = ", selfA.baseModel);
    visitA("x center = ", selfA.xCenter);
  }

  int32 size() const override {
    return 2 * baseModel.object<vfv_CueModel>().size();
  }
  vfv_CueInfo cue(int32 indexA) const override;

  ebs_ObjectRef baseModel;
  // Where the mirror stands, in the units of the cues' positions. The default suits a base model
  // that is laid out around x = 0.
  float xCenter = 0;
};

// Describes a face by such cues.
class vfv_CueModelFvc
    : public ebs_TmplInterface<vfv_CueModelFvc, vfr_FeatureVectorCreator> {
 public:
  FACE_CLASS_ID(vfv_CueModelFvc)

  // Raises if there is none.
  virtual const vfv_CueModel& cueModel() const = 0;
  virtual void setCueModel(const vfv_CueModel& modelA) = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEMODEL_H_
