#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_MODELMANAGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_MODELMANAGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Model.h"

FACE_NAMESPACE_BEGIN

// Compares cues with models and models with each other, and decides how models
// grow and forget. What a manager does not support raises.
//
//   if (manager.compare(seen, model) > 0.67f) manager.accept(seen, model);
class vcv_ModelManager : public ebs_TmplInterface<vcv_ModelManager> {
 public:
  FACE_CLASS_ID(vcv_ModelManager)

  virtual const ebs_ClassId& modelClassId() const = 0;
  // How cues are compared. Takes a copy.
  virtual void setRelator(const evc_Relator& relatorA);
  virtual void setMaxModelSize(int32 sizeA);
  virtual int32 getMaxModelSize() const;

  virtual float compare(const evc_Cue& cueA, const vcv_Model& modelA) const;
  virtual float compare(const vcv_Model& model1A,
                        const vcv_Model& model2A) const;

  // Lets a cue of the same person join the model, if it is of use there. False
  // if not.
  virtual bool accept(const ebs_String& keyA, const evc_Cue& cueA,
                      vcv_Model& modelA) const;
  // The same under a new key, which it returns. Empty if the cue did not join.
  virtual ebs_String accept(const evc_Cue& cueA, vcv_Model& modelA) const;
  // Offers all cues of another model, under new keys where the model has the
  // key for another cue. Whether any joined.
  virtual bool accept(const vcv_Model& sourceA, vcv_Model& modelA) const;

  // Makes the model look less like a cue of another person, or like all cues of
  // another model. Whether it changed.
  virtual bool reject(const evc_Cue& cueA, vcv_Model& modelA) const;
  virtual bool reject(const vcv_Model& sourceA, vcv_Model& modelA) const;

  // Leaves the model with so many cues at most. Whether it changed.
  virtual bool shrink(int32 sizeA, vcv_Model& modelA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_MODELMANAGER_H_
