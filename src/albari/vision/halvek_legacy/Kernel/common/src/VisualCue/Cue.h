#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

class evc_Relator;

// What an image shows at one place, or what is known of a face: the responses
// of wavelets, a vector of features, or many cues in one. Cues tell how much
// they have in common:
//
//   const float similarity = stored.sim(seen);
//
// A cue may also be written as a template, an array of 32-bit words for those
// who store faces without the library's streams. See Template.h.
//
// What a kind of cue cannot do raises, and so does a partner of another kind.
// One thread at a time uses a cue, as many keep working memory.
class evc_Cue : public ebs_Object {
 public:
  FACE_CLASS_ID(evc_Cue)

  using ebs_Object::operator=;

  // Only cues with the same one can be compared. -1 if there is none.
  virtual int32 formatId() const { return -1; }

  // How good the cue itself is. -1 if nobody knows.
  virtual float score() const { return -1; }
  virtual void score(float scoreA);

  // The words that exportArr() writes.
  virtual int32 exportSize() const { return 0; }
  // Both return how many words they wrote or read.
  virtual int32 exportArr(uint32* arrA, int32 arrSizeA) const;
  virtual int32 importArr(const uint32* arrA, int32 arrSizeA);

  virtual float sim(const evc_Cue& cueA) const;
  // In the way of a relator. Cues that only wrap another one hand it that.
  virtual float sim(const evc_Cue& cueA, const evc_Relator& relatorA) const;
  // Also estimates where the other cue lies from here, in pixels.
  virtual float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const;
  // What the single features have in common.
  virtual void vec(const evc_Cue& cueA, ets_FloatVec& vecA) const;

  // A new evc_Trafo that makes such cues of images. Null if there is none.
  virtual ebs_ObjectPtr createTrafo(int32 precisionA) const;

 protected:
  evc_Cue() = default;
  evc_Cue(const evc_Cue&) = default;
  // Of the classes derived from this one. Others call copy().
  evc_Cue& operator=(const evc_Cue&) = default;
};

// Shares a cue with other pointers.
class evc_CuePtr : public ert_TmplPtr<evc_Cue> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;

  // Holds a new cue of that class. Raises if it is none.
  evc_CuePtr& create(const ebs_ClassId& classIdA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUE_H_
