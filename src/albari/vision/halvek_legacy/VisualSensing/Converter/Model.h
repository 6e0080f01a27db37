#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_MODEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_MODEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// What is known of a person, as a cue itself: many cues, each under a key.
// These are in the order of their positions, which changes as cues come and go.
//
//   for (int32 i = 0; i < model.size(); ++i) use(model.key(i), model.cue(i));
class vcv_Model : public ebs_TmplInterface<vcv_Model, evc_Cue> {
 public:
  FACE_CLASS_ID(vcv_Model)

  virtual int32 size() const = 0;
  virtual const ebs_String& key(int32 indexA) const = 0;
  virtual const evc_Cue& cue(int32 indexA) const = 0;
  virtual bool contains(const ebs_String& keyA) const = 0;
  virtual int32 index(const ebs_String& keyA) const = 0;  // Or -1.
  // Raises if there is no such key.
  virtual const evc_Cue& cue(const ebs_String& keyA) const = 0;

  // Nothing happens if there is no such cue.
  virtual void remove(const ebs_String& keyA) = 0;
  virtual void remove(int32 indexA) = 0;
  // Stores a copy.
  virtual void set(const ebs_String& keyA, const evc_Cue& cueA) = 0;

  // A key that the model does not have yet. The same keys always give the same
  // new one.
  virtual ebs_String newKey() const;
  // Raises unless it has only letters, digits and signs, but neither blanks,
  // quotes nor backslashes.
  virtual void validateKey(const ebs_String& keyA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_MODEL_H_
