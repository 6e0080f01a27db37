/*
 * Holds the list of classes that vop_create can make from a class id. vop_create is the function
 * that vop_initLib() registers under "vop", so it serves objects whose class is known only by its
 * id. The whole choice is left to ebs_createOneOf, which gets the classes as template arguments.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/EigenShapeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fd2AbsVecMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/FlagOps.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fourier32ImgVecMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/InsertNodesGraphOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LinInterpSclOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScalarMaps.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMaps.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vop_create(uint32 classIdA) {
  return ebs_createOneOf<vop_VecMapArrChnVecMap,    //
                         vop_SubVecMap,             //
                         vop_CubVecMap,             //
                         vop_SquVecMap,             //
                         vop_LinInterpSclOp,        //
                         vop_LogitSclOp,            //
                         vop_VecMapPrlArrVecMap,    //
                         vop_PrjVecMap,             //
                         vop_L2NormVecMap,          //
                         vop_PairAvgVecMap,         //
                         vop_AddVecMap,             //
                         vop_ScaleVecMap,           //
                         vop_IdentityVecMap,        //
                         vop_Fd2AbsVecMap,          //
                         vop_Fourier32ImgVecMap,    //
                         vop_EigenShapeMap,         //
                         vop_ScriptSclOp,           //
                         vop_LinSclMap,             //
                         vop_SclMapSclOpChnSclMap,  //
                         vop_ThrFlagOp,             //
                         vop_RangeFlagOp,           //
                         vop_InsertNodesGraphOp>("vop_create", classIdA);
}

FACE_NAMESPACE_END
