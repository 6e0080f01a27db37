#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_RELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_RELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"

FACE_NAMESPACE_BEGIN

class evc_Clusterer;
class evc_ClusterRelator;

// A way to compare two cues, or two templates. This one leaves it to the cues
// themselves; others count only good parts, weigh them or map the result:
//
//   const float similarity = relator.sim(stored, seen);
//
// One thread at a time uses a relator.
class evc_Relator : public ebs_Object {
 public:
  FACE_CLASS_ID(evc_Relator)

  ebs_Object& operator=(const ebs_Object& objectA) override;

  // Whether it takes such cues in the first and in the second place.
  virtual bool isCue1Class(const ebs_ClassId& classIdA) const;
  virtual bool isCue2Class(const ebs_ClassId& classIdA) const;
  // The only format of cues that it takes, -1 for any.
  virtual int32 formatId() const { return -1; }
  // What goes best with it. Null if there is none.
  virtual const evc_Clusterer* clusterer() const { return nullptr; }
  virtual const evc_ClusterRelator* clusterRelator() const { return nullptr; }
  // 1 for those that compare quantised templates, else 0.
  virtual int32 relatorFlag() const { return 0; }
  // Whether it only stands for another relator and does not have it.
  virtual bool isDisconnected() const { return false; }
  // The object that it belongs to.
  virtual void setParent(const ebs_Object*) {}

  virtual float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const;
  virtual float disp(const evc_Cue& cue1A, const evc_Cue& cue2A,
                     ets_Float2DVec& vecA) const;
  virtual void vec(const evc_Cue& cue1A, const evc_Cue& cue2A,
                   ets_FloatVec& vecA) const;
  virtual float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
                    int32 arr2SizeA) const;

  // A number of the image that a cue was made of, 0 if nobody knows.
  virtual uint32 imageStamp(const evc_Cue& cueA) const;
  virtual uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const;

  // Both look whether the words of a template add up. The first one mends what
  // it can: 0 if all is well then, else 10. The second one adds what is wrong
  // to a report. Without a size, the template's own is trusted.
  virtual int32 repair(uint32* templateA, int32 sizeInBytesA) const;
  int32 repair(uint32* templateA) const;
  virtual bool isConsistent(const uint32* templateA,
                            ebs_String* reportA = nullptr) const;
};

// Compares cues where they fit best, not where they are.
class evc_DispSimRelator : public evc_Relator {
 public:
  FACE_CLASS_ID(evc_DispSimRelator)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;
};

// Compares compact cues by another map than their own.
class evc_CompactCueRelator
    : public ebs_TmplRecord<evc_CompactCueRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(evc_CompactCueRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("sim map = ", selfA.simMap);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;

  evc_SimMapType simMap = evc_SM_STD_FERMI_SIM;
};

// Compares a cue with each one of a collection.
class evc_CueCollectionRelator : public evc_Relator {
 public:
  FACE_CLASS_ID(evc_CueCollectionRelator)

  ebs_Object& operator=(const ebs_Object& objectA) override;

  virtual ebs_FloatArr& simArr(const evc_Cue& cueA,
                               const evc_CueCollection& collA,
                               ebs_FloatArr& simArrA) const;
  // Those that know ids may compare only cues with this one, or without it.
  virtual ebs_FloatArr& simArr(const evc_Cue& cueA,
                               const evc_CueCollection& collA, int32 idA,
                               ebs_FloatArr& simArrA) const;
  virtual ebs_FloatArr& simArrIgnoreId(const evc_Cue& cueA,
                                       const evc_CueCollection& collA,
                                       int32 idA, ebs_FloatArr& simArrA) const;
};

// The same for cues in any collection.
class evc_ArrRelator : public ebs_TmplRecord<evc_ArrRelator> {
 public:
  FACE_CLASS_ID(evc_ArrRelator)

  virtual void sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
                   ebs_FloatArr& simArrA) const;
};

// Has templates that others own compared by a function or by another relator,
// neither of which files hold:
//
//   evc_ExtRelator relator;
//   relator.simFunction = &compare;
//   relator.sim(evc_ExtCue(template1), evc_ExtCue(template2));
class evc_ExtRelator : public ebs_TmplRecord<evc_ExtRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(evc_ExtRelator)

  int32 relatorFlag() const override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;
  uint32 imageStamp(const evc_Cue& cueA) const override;
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override;
  // Raises without a relator.
  bool isConsistent(const uint32* templateA,
                    ebs_String* reportA = nullptr) const override;

  float (*simFunction)(void* contextA, const uint32* arr1A,
                       const uint32* arr2A) = nullptr;
  void* context = nullptr;
  const evc_Relator* relator = nullptr;  // If there is no function. Not owned.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_RELATOR_H_
