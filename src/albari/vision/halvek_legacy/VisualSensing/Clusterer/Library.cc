/*
 * Makes the classes of this library known to the catalogue, so that objects can be created from a
 * class id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClustererJob.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Thread.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"

FACE_NAMESPACE_BEGIN

void vcr_initLib() {
  static ebs_Once once;
  // Repeated calls do nothing more. The converter library is set up first, then the function below
  // is registered under the prefix of these classes.
  once.run([] {
    vcv_initLib();
    ebs_registerCatalogued("vcr", &vcr_create);
  });
}

// One class a line.
ebs_Object* vcr_create(uint32 classIdA) {
  // A class missing from this list cannot be created by its id here, even if it has one. The empty
  // comments keep the formatter from joining the lines.
  return ebs_createOneOf<                 //
      vcr_Clusterer,                      //
      vcr_ClustererCache,                 //
      vcr_CueInfo,                        //
      vcr_CueInfoBase,                    //
      vcr_DistributedClusterer,           //
      vcr_DistributedClustererJob,        //
      vcr_DistributedClustererJobResult,  //
      vcr_IdxSimArr,                      //
      vcr_SimCache,                       //
      vcr_Thread,                         //
      vcr_ThreadPool>("vcr_create", classIdA);
}

FACE_NAMESPACE_END
