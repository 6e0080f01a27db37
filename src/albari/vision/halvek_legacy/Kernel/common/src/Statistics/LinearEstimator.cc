#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/LinearEstimator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Record.h"

ebs_Object& est_FloatLinEstResult::operator=(const ebs_Object& objectA) {
  const auto* const result = ebs_cast<est_FloatLinEstResult>(objectA);
  if (result == nullptr) {
    throw ert_Error(
        "ebs_Object& est_FloatLinEstResult::operator=( const ebs_Object& "
        "objectA ): cannot assign class '%s'",
        objectA.classId().name);
  }
  return *this = *result;
}

bool est_FloatLinEstResult::operator==(const ebs_Object& objectA) const {
  const auto* const result = ebs_cast<est_FloatLinEstResult>(objectA);
  return result != nullptr && inOffset == result->inOffset &&
         outOffset == result->outOffset && matrix == result->matrix;
}

esm_OutStream& est_FloatLinEstResult::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersionLine(outA, staticClassId(), est_version);
  forFields(*this, est_FieldWriter{outA});
  return outA;
}

esm_InStream& est_FloatLinEstResult::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_readVersionLine(inA, staticClassId(), est_version);
  forFields(*this, est_FieldReader{inA});
  return inA;
}

void est_FloatLinEstResult::free() {
  inOffset.free();
  outOffset.free();
  matrix.free();
  aux.free();
}

ebs_Object& est_LinearEstimator::operator=(const ebs_Object& objectA) {
  ebs_convert<est_LinearEstimator>(
      objectA,
      "ebs_Object& est_LinearEstimator::operator=( const ebs_Object& objectA "
      ")");
  return *this;
}

esm_OutStream& est_LinearEstimator::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersionLine(outA, staticClassId(), est_version);
  return outA;
}

esm_InStream& est_LinearEstimator::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_readVersionLine(inA, staticClassId(), est_version);
  return inA;
}
