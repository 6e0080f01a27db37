/*
 * Keeps a carrier's status word, whose bit 31 is the top flag. Streams get the word as stored,
 * while status() works out bit 30 anew in a copy at each call.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DataCarrier.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kTopBit = 31;
constexpr int32 kNotTopBit = 30;

}  // namespace

ebs_Object& ebs_DataCarrier::operator=(const ebs_Object& objectA) {
  // The converted object has the static type ebs_DataCarrier, which selects the protected copy
  // assignment and not this function again.
  return *this = ebs_convert<ebs_DataCarrier>(objectA);
}

esm_OutStream& ebs_DataCarrier::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  if (!outA.isText()) return outA << statusE;
  return outA << "status = " << statusE << "\n";
}

esm_InStream& ebs_DataCarrier::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  return ebs_readField(inA, "status =", statusE);
}

bool ebs_DataCarrier::topFlag() const {
  return (statusE & ebs_BitField(uint32{1} << kTopBit)).bits != 0;
}

void ebs_DataCarrier::setTopFlag(bool onA) { statusE.setBit(kTopBit, onA); }

ebs_BitField ebs_DataCarrier::status() const {
  ebs_BitField status = statusE;
  // The qualified call passes over overrides of topFlag(), so bit 30 is the opposite of the stored
  // bit 31.
  status.setBit(kNotTopBit, !ebs_DataCarrier::topFlag());
  return status;
}

FACE_NAMESPACE_END
