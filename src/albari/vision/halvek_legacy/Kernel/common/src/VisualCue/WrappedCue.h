#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_WRAPPEDCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_WRAPPEDCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// Another cue with a number, such as that of the person.
class evc_IdCue : public ebs_TmplRecord<evc_IdCue, evc_Cue> {
 public:
  FACE_CLASS_ID(evc_IdCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id = ", selfA.id);
    visitA("cue collection ref = ", selfA.cueRef);
  }

  // Takes any other cue for the one that it holds, and keeps its number.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  // What the cue says. These raise if there is none.
  int32 formatId() const override { return cue().formatId(); }
  float sim(const evc_Cue& cueA) const override { return cue().sim(cueA); }
  using evc_Cue::sim;
  float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const override {
    return cue().disp(cueA, vecA);
  }
  ebs_ObjectPtr createTrafo(int32 precisionA) const override {
    return cue().createTrafo(precisionA);
  }
  const evc_Cue& cue() const { return cueRef.object<evc_Cue>(); }

  int32 id = 0;
  ebs_ObjectRef cueRef;
};

// Any object, where a cue is asked for.
class evc_ObjectCue : public ebs_TmplRecord<evc_ObjectCue, evc_Cue> {
 public:
  FACE_CLASS_ID(evc_ObjectCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("obj ref = ", selfA.objectRef);
  }

  ebs_ObjectRef objectRef;
};

// A template that somebody else owns. Neither copies nor files get it.
class evc_ExtCue : public ebs_TmplRecord<evc_ExtCue, evc_Cue> {
 public:
  FACE_CLASS_ID(evc_ExtCue)

  evc_ExtCue() = default;
  explicit evc_ExtCue(const uint32* dataA) : data(dataA) {}
  evc_ExtCue(const evc_ExtCue&) : evc_ExtCue() {}
  evc_ExtCue& operator=(const evc_ExtCue&) { return *this; }

  // With another one of its kind.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  // Raises if there is none.
  const uint32* requireData(const char* signatureA) const;

  // Its first word is trusted to tell how long it is.
  const uint32* data = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_WRAPPEDCUE_H_
