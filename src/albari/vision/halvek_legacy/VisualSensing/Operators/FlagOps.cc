/*
 * Reads the two flag operators, each after its base and its version. Text may start with a word
 * that sets the flag, followed by bare numbers; all else is read through the fields that the class
 * lists.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/FlagOps.h"

FACE_NAMESPACE_BEGIN

namespace {

// Whether text has one of two words, which tells the flag.
bool acceptWord(esm_InStream& inA, const char* trueA, const char* falseA,
                bool& flagA) {
  // The flag stays untouched unless one of the words is there, so that the caller can go on to the
  // braces.
  if (!inA.isText()) return false;
  const bool isTrue = inA.accept(trueA);
  if (!isTrue && !inA.accept(falseA)) return false;
  flagA = isTrue;
  return true;
}

template <typename Op>
void readFields(esm_InStream& inA, Op& opA) {
  if (!inA.isText()) {
    Op::forFields(opA, ebs_FieldReader{inA});
    return;
  }
  inA.expect("{");
  // Each round offers all fields to the text, so those left out keep their values.
  while (!inA.accept("}")) {
    const ebs_BracedFieldReader reader(inA);
    Op::forFields(opA, reader);
    reader.requireFound();
  }
}

}  // namespace

esm_InStream& vop_ThrFlagOp::read(esm_InStream& inA) {
  ets_FlagOperator::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  if (acceptWord(inA, "above", "below", above)) return inA >> thr;
  readFields(inA, *this);
  return inA;
}

esm_InStream& vop_RangeFlagOp::read(esm_InStream& inA) {
  ets_FlagOperator::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  if (acceptWord(inA, "inside", "outside", inside)) {
    inA >> min;
    // The dash only separates, so a negative max brings its own: "inside -2 - -1".
    inA.expect("-");
    return inA >> max;
  }
  readFields(inA, *this);
  return inA;
}

FACE_NAMESPACE_END
