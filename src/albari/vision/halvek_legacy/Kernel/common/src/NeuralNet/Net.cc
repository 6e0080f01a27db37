/*
 * Supplies what all networks, neurons and layers have in common: defaults that raise for
 * operations a network lacks, the stored version, and access to one element of a training set. The
 * convenient calls lead to the general ones through virtual functions. Thus activity() takes the
 * first output of recall(), and batchLearn() without weights adds equal ones and calls the
 * overload with weights. A derived class therefore overrides just the general form of what it
 * supports.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Net.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVecArr.h"

FACE_NAMESPACE_BEGIN

namespace {

// Stands in text as 1.01, right after the name of the class, and is independent of the version
// that a derived class writes for itself.
constexpr int32 kVersion = 101;

// The weights add up to 1, such as four times 0.25, so a weighted sum of errors becomes their
// mean.
ebs_FloatArr uniformWeights(int32 sizeA) {
  ebs_FloatArr weightArr;
  weightArr.size(sizeA, false);
  weightArr.fill(static_cast<float>(1.0 / sizeA));
  return weightArr;
}

template <typename Arr>
const ebs_Object& elementOf(const Arr& arrA, int32 indexA) {
  // Checked before the access. For an empty array every index fails, and the message names the
  // range [0, -1].
  if (indexA < 0 || indexA >= arrA.size()) {
    throw ert_RangeError(
        "const ebs_Object& enn_getElement( const ebs_Object& arrA, int32 "
        "indexA ): indexA '%i' is out of range [0, %i]",
        indexA, arrA.size() - 1);
  }
  return arrA[indexA];
}

}  // namespace

ebs_Object& enn_Net::operator=(const ebs_Object& objectA) {
  // The result is dropped, because the conversion serves only to check the type.
  ebs_convert<enn_Net>(objectA);
  return *this;
}

esm_OutStream& enn_Net::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, enn_Net::staticClassId(), kVersion, true);
  return outA;
}

esm_InStream& enn_Net::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  // Version 1.00 has a tag behind the number. It must be consumed although nobody needs it, or a
  // derived class would find it where its own fields should begin. Only text has the label.
  if (ebs_version(inA, enn_Net::staticClassId(), kVersion, true) == 100) {
    ebs_String tag;  // No longer used.
    if (inA.isText()) inA.expect("tag =");
    inA >> tag;
  }
  return inA;
}

void enn_Net::paint(const egr_Graphics&, int32, int32) const {
  throw ert_NotImplementedError(
      "enn_Net::paint( const egr_Graphics&, int32, int32 ): not implemented");
}

void enn_Net::paint(const egr_Graphics&, int32, int32, int32, int32) const {
  throw ert_NotImplementedError(
      "enn_Net::paint( const egr_Graphics&, int32, int32, int32, int32 ): not "
      "implemented");
}

const ebs_FloatArr& enn_Net::recall(const ebs_Object&) const {
  throw ert_NotImplementedError(
      "const ebs_FloatArr& enn_NetPtr::recall( const ebs_Object& inObjA ) "
      "const:\nThis function is not available in %s",
      classId().name);
}

float enn_Net::activity(const ebs_Object& inObjA) const {
  const ebs_FloatArr& outArr = recall(inObjA);
  // A network without outputs counts as inactive.
  return outArr.size() > 0 ? outArr[0] : 0;
}

const ebs_FloatArr& enn_Net::learn(const ebs_Object&, const ebs_FloatArr&,
                                   const enn_LearnParam&) {
  throw ert_NotImplementedError(
      "const ebs_FloatArr& enn_Net::learn( ... ) const:\nThis function is not "
      "available in %s",
      classId().name);
}

float enn_Net::learn(const ebs_Object&, float, const enn_LearnParam&) {
  throw ert_NotImplementedError(
      "const ebs_FloatArr& enn_Net::learn( ... ) const:\nThis function is not "
      "available in %s",
      classId().name);
}

float enn_Net::batchLearn(const ebs_Object& inObjA,
                          const ebs_FloatArrArr& refArrArrA,
                          const enn_LearnParam& learnParamA) {
  // Ends in the overload with weights of the derived class, or in the one below that raises.
  return batchLearn(inObjA, refArrArrA, uniformWeights(refArrArrA.size()),
                    learnParamA);
}

float enn_Net::batchLearn(const ebs_Object& inObjA,
                          const ebs_FloatArr& refActivityArrA,
                          const enn_LearnParam& learnParamA) {
  return batchLearn(inObjA, refActivityArrA,
                    uniformWeights(refActivityArrA.size()), learnParamA);
}

float enn_Net::batchLearn(const ebs_Object&, const ebs_FloatArrArr&,
                          const ebs_FloatArr&, const enn_LearnParam&) {
  throw ert_NotImplementedError(
      "float enn_Net::batchLearn( const ebs_Object& inObjA, const "
      "ebs_FloatArrArr& refArrArrA, const ebs_FloatArr& weightArrA, const "
      "enn_LearnParam& learnParamA ):\nFunction is not available in %s",
      classId().name);
}

float enn_Net::batchLearn(const ebs_Object&, const ebs_FloatArr&,
                          const ebs_FloatArr&, const enn_LearnParam&) {
  throw ert_NotImplementedError(
      "float enn_Net::batchLearn( const ebs_Object& inObjA, const "
      "ebs_FloatArr& refActivityArrA, const ebs_FloatArr& weightArrA, const "
      "enn_LearnParam& learnParamA ):\nFunction is not available in %s",
      classId().name);
}

ebs_Object& enn_Node::operator=(const ebs_Object& objectA) {
  ebs_convert<enn_Node>(objectA);
  return *this;
}

esm_OutStream& enn_Node::write(esm_OutStream& outA) const {
  return ebs_Object::write(outA);
}

// Passes over enn_Net::read() just as write() passes over enn_Net::write(). Both must stay alike,
// or a node would take its next field for a version.
esm_InStream& enn_Node::read(esm_InStream& inA) {
  return ebs_Object::read(inA);
}

float enn_Node::activity(const ebs_Object& inObjA) const {
  // The conversion picks the overload for float arrays, which each neuron implements. With the
  // plain object, the call would go to the one that returns an array, which raises by default.
  return recall(ebs_convert<ebs_FloatArr>(
      inObjA, "float enn_Node::activity( const ebs_Object& inObjA ) const"));
}

ebs_Object& enn_Layer::operator=(const ebs_Object& objectA) {
  ebs_convert<enn_Layer>(objectA);
  return *this;
}

void enn_Layer::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const {
  // Leaves the drawing to the derived class and gives it everything to the right of xA and below
  // yA.
  paint(graphicsA, xA, yA, graphicsA.width() - xA, graphicsA.height() - yA);
}

const ebs_Object& enn_getElement(const ebs_Object& arrA, int32 indexA) {
  // The arrays of floats come first and have their index checked by elementOf(). The lists and
  // arrays of objects leave that to elementAs().
  if (const auto* const vecArr = ebs_cast<ets_FloatVecArr>(arrA)) {
    return elementOf(*vecArr, indexA);
  }
  if (const auto* const arrArr = ebs_cast<ebs_FloatArrArr>(arrA)) {
    return elementOf(*arrArr, indexA);
  }
  if (const auto* const list = ebs_cast<ebs_ObjectList>(arrA)) {
    return list->elementAs<ebs_Object>(indexA);
  }
  if (const ebs_ObjectCollection* const arr = ebs_castToArray(arrA)) {
    return arr->elementAs<ebs_Object>(indexA);
  }
  throw ert_Error(
      "const ebs_Object& enn_getElement( const ebs_Object& arrA, int32 indexA "
      "):\narrA (%s) is not a recognized array type",
      arrA.classId().name);
}

FACE_NAMESPACE_END
