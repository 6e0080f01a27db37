#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ets_ScalarMap::operator=(const ebs_Object& objectA) {
  ebs_convert<ets_ScalarMap>(objectA);
  return *this;
}

bool ets_ScalarMap::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ets_ScalarMap>(objectA) != nullptr;
}

ebs_Object& ets_ScalarOperator::operator=(const ebs_Object& objectA) {
  ebs_convert<ets_ScalarOperator>(objectA);
  return *this;
}

bool ets_ScalarOperator::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ets_ScalarOperator>(objectA) != nullptr;
}

ebs_Object& ets_FlagOperator::operator=(const ebs_Object& objectA) {
  ebs_convert<ets_FlagOperator>(objectA);
  return *this;
}

bool ets_FlagOperator::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ets_FlagOperator>(objectA) != nullptr;
}

ebs_Object& ets_ScalarRelation::operator=(const ebs_Object& objectA) {
  ebs_convert<ets_ScalarRelation>(objectA);
  return *this;
}

bool ets_ScalarRelation::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ets_ScalarRelation>(objectA) != nullptr;
}

FACE_NAMESPACE_END
