/*
 * Makes an operator from a class id by handing ebs_createOneOf the three classes to choose from,
 * linear interpolation, script and node insertion, and its own name.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/InsertNodesGraphOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LinInterpSclOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vop_create(uint32 classIdA) {
  return ebs_createOneOf<vop_LinInterpSclOp, vop_ScriptSclOp,
                         vop_InsertNodesGraphOp>("vop_create", classIdA);
}

FACE_NAMESPACE_END
