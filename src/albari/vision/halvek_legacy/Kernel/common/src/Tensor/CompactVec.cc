/*
 * Keeps a float vector as packed signed codes with one common scale factor, and multiplies
 * straight from the packed words. create() fills both, while expand() and the products unpack code
 * after code with ets_CodeReader. The reader hands codes out at the top of 16 bits and bwdFactorE
 * is meant for that position, so a path that takes the bits another way has to make up the
 * difference.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactCodes.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

ebs_Object& ets_CompactVec::operator=(const ebs_Object& objectA) {
  if (const auto* vecPtr = ebs_cast<ets_FloatVec>(objectA)) {
    // Packs in the number of bits this vector already has.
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
  // Filled aside and assigned last, so that a read that throws leaves the members as they were.
  ets_CompactVec vec;
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  ebs_readField(inA, "size =", vec.sizeE);
  ebs_readField(inA, "bits =", vec.bitsE);
  ebs_readField(inA, "bwd factor =", vec.bwdFactorE);
  ebs_readField(inA, "data arr =", vec.dataArrE);
  // Has to precede the assignment, because expand() and the products rely on sizeE and bitsE
  // without looking at the length of the array.
  ets_checkCodes(inA, vec.dataArrE, vec.sizeE, vec.bitsE);
  *this = vec;
  return inA;
}

void ets_CompactVec::free() {
  // bitsE stays, and the next create() without a bit count uses it.
  sizeE = 0;
  dataArrE.free();
}

void ets_CompactVec::create(const ets_FloatVec& vecA, int32 bitsA) {
  // Tested before a member changes, so a refused call leaves the old vector intact.
  if (bitsA < 2 || bitsA > 16) {
    throw ert_Error(
        "%s\nbitsA > 16 or bitsA < 2 not supported",
        "void ets_CompactVec::create( const ets_FloatVec& vecA, int32 bitsA )");
  }
  sizeE = vecA.size();
  bitsE = bitsA;
  bwdFactorE = ets_packCodes(vecA, bitsA, dataArrE);
}

void ets_CompactVec::expand(ets_FloatVec& vecA) const {
  vecA.size(sizeE, false);
  ets_CodeReader codes(dataArrE.data, bitsE);
  for (int32 i = 0; i < sizeE; ++i) vecA[i] = bwdFactorE * codes.next();
}

float ets_CompactVec::dotProduct(const float* valuesA) const {
  ets_CodeReader codes(dataArrE.data, bitsE);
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
  // Codes of 8 bits are bytes. The sum of more products could overflow.
  if (bitsE == 8 && vecA.bitsE == 8 && sizeE <= 131071) {
    // A byte is 1/256 of the same code at the top of 16 bits, so each product lacks a factor of
    // 256 * 256 = 65536. At the limit, 131071 products of at most 128 * 128 = 16384 add up to
    // 2147467264, just below 2^31.
    const double sum =
        65536.0 * ebs_dotProduct(
                      reinterpret_cast<const int8*>(dataArrE.data),
                      reinterpret_cast<const int8*>(vecA.dataArrE.data), sizeE);
    return static_cast<float>(sum * bwdFactorE * vecA.bwdFactorE);
  }
  ets_CodeReader codes(dataArrE.data, bitsE);
  ets_CodeReader otherCodes(vecA.dataArrE.data, vecA.bitsE);
  double sum = 0;
  // A single product is at most 2^30 in magnitude and fits an int; the sum is a double and may go
  // beyond.
  for (int32 i = 0; i < sizeE; ++i) sum += codes.next() * otherCodes.next();
  return static_cast<float>(sum * bwdFactorE * vecA.bwdFactorE);
}

FACE_NAMESPACE_END
