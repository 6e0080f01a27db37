#include "albari/vision/halvek_legacy/Kernel/common/src/API/BckSupCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DataChannel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/HstEquCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/StatusCnv.h"

// One class a line.
ebs_Object* epi_create(uint32 classIdA) {
  return ebs_createOneOf<     //
      epi_BckSupCnv,          //
      epi_CommonDCR,          //
      epi_CopyCnv,            //
      epi_DataChannel,        //
      epi_GeneralModule,      //
      epi_HstEquCnv,          //
      epi_ModuleList,         //
      epi_SharedItem,         //
      epi_SharedItemManager,  //
      epi_StatusCnv>("epi_create", classIdA);
}
