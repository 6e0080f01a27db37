#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tree.h"

FACE_NAMESPACE_BEGIN

namespace {

float activityOf(const vlf_Feature& featureA, const vlf_Patch& patchA) {
  vlf_Opinion opinion;
  featureA.evaluate(patchA, opinion);
  return opinion.activity;
}

}  // namespace

const vlf_Specs& vlf_Branch::specs() const {
  return eval.object<vlf_Feature>().specs();
}

int32 vlf_Branch::patchWidth() const {
  return eval.object<vlf_Feature>().patchWidth();
}

int32 vlf_Branch::patchHeight() const {
  return eval.object<vlf_Feature>().patchHeight();
}

float vlf_Branch::activity(const vlf_Patch& patchA) const {
  return activityOf(*this, patchA);
}

int32 vlf_Branch::evaluate(const vlf_Patch& patchA,
                           vlf_Opinion& opinionA) const {
  if (!eval.ptr) return opinionA.status;
  opinionA.activity += eval.object<vlf_Feature>().activity(patchA);
  opinionA.confidence = opinionA.activity;
  const bool passes = opinionA.activity >= thr;
  opinionA.status = passes ? vbs_PASSED : vbs_REJECTED;
  const ebs_ObjectRef& next = passes ? pos : neg;
  if (!next.ptr) return opinionA.status;
  return next.object<vlf_Feature>().evaluate(patchA, opinionA);
}

void vlf_Branch::roll(float angleA) {
  for (ebs_ObjectRef* const ref : {&eval, &pos, &neg}) {
    if (ref->ptr) ref->object<vlf_Feature>().roll(angleA);
  }
}

void vlf_Branch::mirror(float angleA) {
  for (ebs_ObjectRef* const ref : {&eval, &pos, &neg}) {
    if (ref->ptr) ref->object<vlf_Feature>().mirror(angleA);
  }
}

int32 vlf_Tree::patchWidth() const {
  return root.object<vlf_Feature>().patchWidth();
}

int32 vlf_Tree::patchHeight() const {
  return root.object<vlf_Feature>().patchHeight();
}

float vlf_Tree::activity(const vlf_Patch& patchA) const {
  return activityOf(*this, patchA);
}

int32 vlf_Tree::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  if (!root.ptr) return vbs_PASSED;
  return root.object<vlf_Feature>().evaluate(patchA, opinionA);
}

int32 vlf_Tree::test(const vlf_Patch& patchA) const {
  vlf_Opinion opinion;
  opinion.status = vbs_REJECTED;
  return evaluate(patchA, opinion);
}

void vlf_Tree::roll(float angleA) {
  if (!root.ptr) return;
  root.object<vlf_Feature>().roll(angleA);
  specsE.addRoll(angleA);
}

void vlf_Tree::mirror(float angleA) {
  if (!root.ptr) return;
  root.object<vlf_Feature>().mirror(angleA);
  specsE.mirror(angleA);
}

FACE_NAMESPACE_END
