/*
 * Gives the base class of cues its defaults: what a kind of cue does not override raises an error
 * that names its class, and where there is a partner, the partner's class too. Two functions
 * differ: sim() with a relator hands both cues to it, and createTrafo() returns null.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

void evc_Cue::score(float) {
  throw ert_Error("%s:\nFunction is not available for %s.\n",
                  "void evc_Cue::score( float scoreA )", classId().name);
}

// exportSize() gives 0 for such a cue, so an evc_CueArr that holds one can still be measured but
// raises once it is written.
int32 evc_Cue::exportArr(uint32*, int32) const {
  throw ert_NotImplementedError(
      "int32 evc_Cue::exportArr( uint32* arrA, int32 arrSizeA ) "
      "const:\nFunction is not implemented in '%s'\n",
      classId().name);
}

int32 evc_Cue::importArr(const uint32*, int32) {
  throw ert_NotImplementedError(
      "int32 evc_Cue::importArr( const uint32* arrA, int32 arrSizeA "
      "):\nFunction is not implemented in '%s'\n",
      classId().name);
}

float evc_Cue::sim(const evc_Cue& cueA) const {
  throw ert_NotImplementedError(
      "float evc_Cue::sim( const evc_Cue& cueA ) const: cue '%s' cannot "
      "compute similarity to '%s'; function is not implemented",
      classId().name, cueA.classId().name);
}

float evc_Cue::sim(const evc_Cue& cueA, const evc_Relator& relatorA) const {
  // The relator decides how to compare, so this works even for cues without a sim() of their own,
  // if the relator does not call it.
  return relatorA.sim(*this, cueA);
}

float evc_Cue::disp(const evc_Cue& cueA, ets_Float2DVec&) const {
  throw ert_NotImplementedError(
      "float evc_Cue::disp( const evc_Cue& cueA, ets_Float2DVec& vecA ) const: "
      "cue '%s' cannot compute disparity to '%s'; function is not implemented",
      classId().name, cueA.classId().name);
}

void evc_Cue::vec(const evc_Cue& cueA, ets_FloatVec&) const {
  throw ert_NotImplementedError(
      "void evc_Cue::vec( const evc_Cue& cueA, ets_FloatVec& vecA ) const: cue "
      "'%s' cannot compute vector relation to '%s'; function is not "
      "implemented",
      classId().name, cueA.classId().name);
}

ebs_ObjectPtr evc_Cue::createTrafo(int32) const { return {}; }

evc_CuePtr& evc_CuePtr::create(const ebs_ClassId& classIdA) {
  // Checked before anything is created, so a wrong class leaves this pointer with the cue it had.
  if (!classIdA.isDerivedFrom(evc_Cue::staticClassId())) {
    throw ert_Error(
        "evc_CuePtr& evc_CuePtr::create( const ebs_ClassId& classIdA ): "
        "classIdA '%s' is not a cue",
        classIdA.name);
  }
  // Holds the new cue until this pointer has taken its share.
  ebs_ObjectPtr object;
  object.create(classIdA);
  *this = &dynamic_cast<evc_Cue&>(*object);
  return *this;
}

FACE_NAMESPACE_END
