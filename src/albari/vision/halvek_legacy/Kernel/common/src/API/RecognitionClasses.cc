/*
 * Makes an object of a class that is known only by its number, out of a list fixed when the
 * program is compiled. TrackerClasses.cc defines the same function for two classes, so a program
 * can link just one of these files.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/AltCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/BckSupCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/CrpRszCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DataChannel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DetectorTest.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/HstEquCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/MotionCor.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PosCorCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PoseEst.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/SpcGrpCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/StatusCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/VisualCueCnv.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* epi_create(uint32 classIdA) {
  // A class that is not in this list cannot be made by this function, so a new one needs its
  // header above and its line here. epi_CommonDCR and epi_GeneralModule have no header of their
  // own name above; they come in through the others.
  return ebs_createOneOf<     //
      epi_AltCnv,             //
      epi_BckSupCnv,          //
      epi_CommonDCR,          //
      epi_CopyCnv,            //
      epi_CrpRszCnv,          //
      epi_DataChannel,        //
      epi_DetectorTest,       //
      epi_GeneralModule,      //
      epi_HstEquCnv,          //
      epi_ModuleList,         //
      epi_MotionCor,          //
      epi_MotionCorState,     //
      epi_PosCorCnv,          //
      epi_PoseEst,            //
      epi_SharedItem,         //
      epi_SharedItemManager,  //
      epi_SpcGrpCnv,          //
      epi_StatusCnv,          //
      epi_VisualCueCnv>("epi_create", classIdA);
}

FACE_NAMESPACE_END
