/*
 * Makes the vfs classes known by their class ids, so that objects can be created from an id alone.
 * vfs_initLib hands vfs_create to the catalogue under the prefix "vfs", after it has set up the
 * two libraries below. A concrete class that is to be created this way has to stand in the list of
 * vfs_create.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/CascadeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/ImageProjector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/KernelMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/PolarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Projector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SplitMap.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vfs_create(uint32 classIdA) {
  // Abstract bases such as vfs_SimNormer cannot stand here, since they have no objects. The name
  // goes along as text, apart from the id.
  return ebs_createOneOf<              //
      vfs_AvgSimNormer,                //
      vfs_BiMap,                       //
      vfs_CascadeMap,                  //
      vfs_DummySimNormer,              //
      vfs_Hist2DScalarMap,             //
      vfs_IdentityMap,                 //
      vfs_ImageProjector,              //
      vfs_KernelMap,                   //
      vfs_KernelScalarMap,             //
      vfs_L1SimNormer,                 //
      vfs_L2SimNormer,                 //
      vfs_LdpMap,                      //
      vfs_LocalMapArr,                 //
      vfs_MaxQSimNormer,               //
      vfs_PolarMap,                    //
      vfs_Projector,                   //
      vfs_RelatorSimNormerArrRelator,  //
      vfs_ScalarMapRelator,            //
      vfs_SimNormerArr,                //
      vfs_SplitMap,                    //
      vfs_StdDevSimNormer,             //
      vfs_SubVecMap,                   //
      vfs_TransVecMap,                 //
      vfs_WindowSimNormer>("vfs_create", classIdA);
}

void vfs_initLib() {
  static ebs_Once once;
  // The static ebs_Once is shared by all calls, so repeated ones do not register again.
  once.run([] {
    epi_initLib();
    est_initLib();
    ebs_registerCatalogued("vfs", &vfs_create);
  });
}

FACE_NAMESPACE_END
