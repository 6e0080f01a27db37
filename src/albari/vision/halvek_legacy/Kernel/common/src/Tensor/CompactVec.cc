#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;
constexpr int32 kWordBits = 16;

// The words that hold the codes, the last of them filled in part or not at all.
int64 wordCount(int64 sizeA, int32 bitsA) {
  return 1 + sizeA * bitsA / kWordBits;
}

// Hands out the codes in order, each at the top of 16 bits.
class CodeReader {
 public:
  CodeReader(const int16* wordsA, int32 bitsA) : words(wordsA), bits(bitsA) {}

  int16 next() {
    if (available < bits) {
      window |= static_cast<uint32>(static_cast<uint16>(*words++)) << available;
      available += kWordBits;
    }
    const int16 code = static_cast<int16>(window << (kWordBits - bits));
    window >>= bits;
    available -= bits;
    return code;
  }

 private:
  const int16* words;
  const int32 bits;
  uint32 window = 0;
  int32 available = 0;
};

}  // namespace

ebs_Object& ets_CompactVec::operator=(const ebs_Object& objectA) {
  if (const auto* vecPtr = ebs_cast<ets_FloatVec>(objectA)) {
    create(*vecPtr);
    return *this;
  }
  return *this = ebs_convert<ets_CompactVec>(objectA);
}

bool ets_CompactVec::operator==(const ebs_Object& objectA) const {
  const auto* vecPtr = ebs_cast<ets_CompactVec>(objectA);
  return vecPtr != nullptr && sizeE == vecPtr->sizeE &&
         bitsE == vecPtr->bitsE && bwdFactorE == vecPtr->bwdFactorE &&
         dataArrE == vecPtr->dataArrE;
}

esm_OutStream& ets_CompactVec::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, true);
  if (!outA.isText()) return outA << sizeE << bitsE << bwdFactorE << dataArrE;
  return outA << "size =       " << sizeE << "\nbits =       " << bitsE
              << "\nbwd factor = " << bwdFactorE
              << "\ndata arr =   " << dataArrE << "\n";
}

esm_InStream& ets_CompactVec::read(esm_InStream& inA) {
  ets_CompactVec vec;
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  ebs_readField(inA, "size =", vec.sizeE);
  ebs_readField(inA, "bits =", vec.bitsE);
  ebs_readField(inA, "bwd factor =", vec.bwdFactorE);
  ebs_readField(inA, "data arr =", vec.dataArrE);
  const bool isEmpty = vec.sizeE == 0 && vec.dataArrE.size() == 0;
  if (vec.bitsE < 2 || vec.bitsE > kWordBits || vec.sizeE < 0 ||
      (!isEmpty && vec.dataArrE.size() < wordCount(vec.sizeE, vec.bitsE))) {
    inA.raiseParseError("%i words cannot hold %i elements of %i bits",
                        vec.dataArrE.size(), vec.sizeE, vec.bitsE);
  }
  *this = vec;
  return inA;
}

void ets_CompactVec::free() {
  sizeE = 0;
  dataArrE.free();
}

void ets_CompactVec::create(const ets_FloatVec& vecA, int32 bitsA) {
  if (bitsA < 2 || bitsA > kWordBits) {
    throw ert_Error(
        "%s\nbitsA > 16 or bitsA < 2 not supported",
        "void ets_CompactVec::create( const ets_FloatVec& vecA, int32 bitsA )");
  }
  const float max = vecA.max();
  const float largest = std::max(max, -vecA.min());
  const int32 largestCode = (1 << (bitsA - 1)) - 1;
  const float scale = largest > 0 ? largestCode / largest : 1;

  sizeE = vecA.size();
  bitsE = bitsA;
  bwdFactorE = largest / static_cast<float>(largestCode << (kWordBits - bitsA));
  dataArrE.size(static_cast<int32>(wordCount(sizeE, bitsA)), false);
  dataArrE.fill(0);
  uint32 window = 0;
  int32 filled = 0;
  int16* word = dataArrE.data;
  for (int32 i = 0; i < sizeE; ++i) {
    const uint32 code =
        static_cast<uint16>(ebs_toInt16(scale * vecA[i])) & ((1u << bitsA) - 1);
    window |= code << filled;
    filled += bitsA;
    if (filled >= kWordBits) {
      *word++ = static_cast<int16>(window);
      window >>= kWordBits;
      filled -= kWordBits;
    }
  }
  *word = static_cast<int16>(window);
}

void ets_CompactVec::expand(ets_FloatVec& vecA) const {
  vecA.size(sizeE, false);
  CodeReader codes(dataArrE.data, bitsE);
  for (int32 i = 0; i < sizeE; ++i) vecA[i] = bwdFactorE * codes.next();
}

float ets_CompactVec::dotProduct(const float* valuesA) const {
  CodeReader codes(dataArrE.data, bitsE);
  double sum = 0;
  for (int32 i = 0; i < sizeE; ++i)
    sum += valuesA[i] * static_cast<float>(codes.next());
  return static_cast<float>(sum * bwdFactorE);
}

float ets_CompactVec::operator*(const ets_CompactVec& vecA) const {
  if (sizeE != vecA.sizeE) {
    throw ert_Error(
        "%s:\nVectors have different size\n",
        "float ets_CompactVec::operator*( const ets_CompactVec& vecA )");
  }
  CodeReader codes(dataArrE.data, bitsE);
  CodeReader otherCodes(vecA.dataArrE.data, vecA.bitsE);
  double sum = 0;
  for (int32 i = 0; i < sizeE; ++i) sum += codes.next() * otherCodes.next();
  return static_cast<float>(sum * bwdFactorE * vecA.bwdFactorE);
}

FACE_NAMESPACE_END
