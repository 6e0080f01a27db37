/*
 * Reads and writes lists of index and similarity, and keeps the best pairs of many in ascending
 * order, so that the worst is at the front to be replaced and the best at the end to be popped.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/IdxSimArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

esm_OutStream& vcr_IdxSim::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << index << sim;
  return outA << "( " << index << ", " << sim << ") ";
}

esm_InStream& vcr_IdxSim::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> index >> sim;
  inA.expect("(");
  inA >> index;
  inA.expect(",");
  inA >> sim;
  inA.expect(")");
  return inA;
}

esm_OutStream& vcr_IdxSimArr::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), 100, true);
  if (!outA.isText()) {
    outA << size();
    for (const vcr_IdxSim& pair : *this) outA << pair;
    return outA;
  }
  outA << "{\n";
  outA.indent();
  outA << "size = " << size() << " ";
  for (const vcr_IdxSim& pair : *this) outA << pair;
  outA << "\n";
  outA.unindent();
  return outA << "}\n";
}

esm_InStream& vcr_IdxSimArr::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), 100, true);
  if (inA.isText()) {
    inA.expect("{");
    inA.expect("size =");
  }
  // What follows are as many pairs as this count says, in text as in binary form.
  size(inA.readCount(sizeof(int32) + sizeof(float)), false);
  for (vcr_IdxSim& pair : *this) inA >> pair;
  if (inA.isText()) inA.expect("}");
  return inA;
}

// While there is room, the pair sinks from the end to its place. In a full list it has to beat the
// worst, whose place it takes: 0.7 turns 0.1, 0.5, 0.9 into 0.5, 0.7, 0.9. A tie with the worst
// changes nothing.
void vcr_IdxSimArr::insertTopN(const vcr_IdxSim& pairA, int32 nA) {
  if (size() < nA) {
    append(pairA);
    for (int32 i = size() - 1; i > 0 && data[i - 1].sim > pairA.sim; --i) {
      std::swap(data[i - 1], data[i]);
    }
  } else if (size() > 0 && pairA.sim > data[0].sim) {
    data[0] = pairA;
    moveUp(0);
  }
}

void vcr_IdxSimArr::updateTopN(const vcr_IdxSim& pairA, int32 nA) {
  // Returns even if the list has fewer than nA pairs, since a missing index may be one that was
  // left out before.
  if (size() == 0 || !(pairA.sim > data[0].sim)) return;
  const auto* const old = std::find_if(
      begin(), end(),
      [&](const vcr_IdxSim& otherA) { return otherA.index == pairA.index; });
  if (old == end()) {
    insertTopN(pairA, nA);
    return;
  }
  const auto position = static_cast<int32>(old - begin());
  // An index stays unique because its old pair is overwritten. The new similarity must not be
  // lower, as the pair can only move towards the end.
  data[position] = pairA;
  moveUp(position);
}

// The list must not be empty.
vcr_IdxSim vcr_IdxSimArr::popLast() {
  const vcr_IdxSim last = data[size() - 1];
  size(size() - 1, true);
  return last;
}

// Expects everything but the pair at this position to be in order already.
void vcr_IdxSimArr::moveUp(int32 positionA) {
  for (int32 i = positionA; i + 1 < size() && data[i].sim > data[i + 1].sim;
       ++i) {
    std::swap(data[i], data[i + 1]);
  }
}

FACE_NAMESPACE_END
