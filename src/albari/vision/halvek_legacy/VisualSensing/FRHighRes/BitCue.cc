/*
 * Packs the signs of numbers into words of 32 bits and compares two such rows by counting the bits
 * that differ. Assignment and reading see to it that there are enough words for the bits, which
 * sim() relies on.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitCue.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitDistance.h"

FACE_NAMESPACE_BEGIN

ebs_Object& vfh_BitCue::operator=(const ebs_Object& objectA) {
  const auto* const numbers = ebs_cast<ebs_FloatArr>(objectA);
  if (numbers == nullptr) return ebs_TmplRecord::operator=(objectA);
  sizeE = numbers->size();
  bitsE.size(vfh_wordsOf(sizeE), false);
  // Bits are only ORed in below, so old ones must go first.
  bitsE.fill(0);
  auto* const words = reinterpret_cast<uint32*>(bitsE.data);
  for (int32 i = 0; i < sizeE; ++i) {
    words[i / 32] |= uint32{(*numbers)[i] > 0} << (i % 32);
  }
  return *this;
}

esm_InStream& vfh_BitCue::read(esm_InStream& inA) {
  // Reads into a separate cue, so an error leaves this one as it was.
  vfh_BitCue cue;
  cue.ebs_TmplRecord::read(inA);
  if (cue.sizeE < 0 || vfh_wordsOf(cue.sizeE) > cue.bitsE.size()) {
    inA.raiseParseError("bits are missing");
  }
  *this = cue;
  return inA;
}

void vfh_BitCue::free() {
  sizeE = 0;
  bitsE.free();
}

float vfh_BitCue::sim(const evc_Cue& cueA) const {
  const auto& cue = ebs_convert<vfh_BitCue>(
      cueA, "float vfh_BitCue::sim( const evc_Cue& cueA ) const");
  return vfh_bitSim(words(), cue.words(), std::min(sizeE, cue.sizeE));
}

FACE_NAMESPACE_END
