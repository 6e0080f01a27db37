/*
 * Lets callers make objects of this library by class id. vfr_initLib() first runs the init
 * functions of four other libraries and then registers vfr_create under the name "vfr"; from then
 * on a lookup through that catalogue can reach it. vfr_create picks the class whose id was asked
 * for out of a fixed list of types and hands back a new object of it, or raises if the id fits
 * none of them. The list holds no state, so the registration is what has to happen in time.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/AdvancedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Converter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/DirectFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreatorArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GaborFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GradPhaseFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GroupCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/HighResFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/LiveCheckModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/MultiPoseFaceDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/QualityFilter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ScalarMapRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SdkRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SivCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ToolkitGraphCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VbfFaceFinder.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VbfLandmarker.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeFaceFinder.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeLandmarker.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Library.h"

FACE_NAMESPACE_BEGIN

void vfr_initLib() {
  // A local static is constructed when control first gets here, so this works even when called
  // while other globals are still being set up. It is shared by all calls, which is how later ones
  // find the work done.
  static ebs_Once once;
  once.run([] {
    vfs_initLib();
    vbf_initLib();
    vpf_initLib();
    vcv_initLib();
    // This hands over the address of the factory; no object is created yet.
    ebs_registerCatalogued("vfr", &vfr_create);
  });
}

// One class a line.
ebs_Object* vfr_create(uint32 classIdA) {
  return ebs_createOneOf<                 //
      vfr_AdvancedConverter,              //
      vfr_AdvancedSowGrowRelator,         //
      vfr_Converter,                      //
      vfr_DirectFeatureVectorCreator,     //
      vfr_FeatureVectorCreatorArr,        //
      vfr_FusedConverter,                 //
      vfr_FusedCue,                       //
      vfr_FusedRelator,                   //
      vfr_GaborFeatureVectorCreator,      //
      vfr_GradPhaseFeatureVectorCreator,  //
      vfr_GroupCue,                       //
      vfr_GroupRelator,                   //
      vfr_HighResFeatureVectorCreator,    //
      vfr_LiveCheckModule,                //
      vfr_MultiPoseFaceDetector,          //
      vfr_QualityFilter,                  //
      vfr_ScalarMapRelator,               //
      vfr_SdkRelator,                     //
      vfr_SimMapClusterRelator,           //
      vfr_SivCue,                         //
      vfr_SowGrowClusterer,               //
      vfr_SowGrowClusterRelator,          //
      vfr_SowGrowStampClusterer,          //
      vfr_StdClusterRelator,              //
      vfr_ToolkitGraphCreator,            //
      vfr_VbfFaceFinder,                  //
      vfr_VbfLandmarker,                  //
      vfr_VdeFaceFinder,                  //
      vfr_VdeLandmarker>("vfr_create", classIdA);
}

FACE_NAMESPACE_END
