/*
 * Reads, writes and evaluates a curve held in two parallel arrays. Text goes pair by pair, and
 * binary data goes through the record base class. Either way the pairs are checked before they
 * replace the old curve, as map() relies on sorted keys with a value for each.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LinInterpSclOp.h"

#include <algorithm>
#include <cmath>

FACE_NAMESPACE_BEGIN

esm_OutStream& vop_LinInterpSclOp::write(esm_OutStream& outA) const {
  if (!outA.isText()) return ebs_TmplRecord::write(outA);
  ets_ScalarOperator::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  outA << "size = " << keys.size() << "\n";
  for (int32 i = 0; i < keys.size(); ++i) {
    outA << keys[i] << " --> " << values[i] << "\n";
  }
  return outA;
}

esm_InStream& vop_LinInterpSclOp::read(esm_InStream& inA) {
  // Pairs are appended to an empty curve, and *this is replaced only after the check, so a failed
  // read leaves it as it was.
  vop_LinInterpSclOp op;
  op.readPairs(inA);
  op.checkConsistency();
  *this = op;
  return inA;
}

void vop_LinInterpSclOp::readPairs(esm_InStream& inA) {
  if (!inA.isText()) {
    ebs_TmplRecord::read(inA);
    return;
  }
  ets_ScalarOperator::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  const auto readPair = [&] {
    float key, value;
    inA >> key;
    inA.expect("-->");
    inA >> value;
    keys.append(key);
    values.append(value);
  };
  if (inA.accept("size =")) {
    int32 size;
    inA >> size;
    for (int32 i = 0; i < size; ++i) readPair();
  } else {
    inA.expect("{");
    while (!inA.accept("}")) readPair();
  }
}

void vop_LinInterpSclOp::checkConsistency() const {
  constexpr char kSignature[] =
      "void vop_LinInterpSclOp::checkConsistency() const";
  if (keys.size() != values.size()) {
    throw ert_Error("%s:\nsize mismatch (%i vs. %i)", kSignature, keys.size(),
                    values.size());
  }
  if (!std::is_sorted(keys.begin(), keys.end())) {
    throw ert_Error("%s:\nkeys must be sorted in ascending manner", kSignature);
  }
}

float vop_LinInterpSclOp::map(float valueA) const {
  if (keys.size() == 0) return 0;
  // NaN compares false with each key, so the search would end at the last value. A single key
  // gives its value even for NaN.
  if (std::isnan(valueA) && keys.size() > 1) return valueA;
  // The first key above valueA, so i below is the last key not above it.
  const auto next = std::upper_bound(keys.begin(), keys.end(), valueA);
  if (next == keys.begin()) return values[0];
  const auto i = static_cast<int32>(next - keys.begin()) - 1;
  // Past the last key there is no i + 1 to read.
  if (next == keys.end() || keys[i] == valueA) return values[i];
  // The keys differ here, so the divisor is not 0. For 0 --> 10, 1 --> 20 and x = 0.25: 0.25 * 20
  // + 0.75 * 10 = 12.5.
  const float share = (valueA - keys[i]) / (keys[i + 1] - keys[i]);
  return static_cast<float>(share * values[i + 1] + (1. - share) * values[i]);
}

FACE_NAMESPACE_END
