/*
 * Makes the classes of this library known, so that objects can be created from their class
 * numbers. vcv_initLib() starts the detection library first and then registers vcv_create(), and
 * does so once however often it is called.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

FACE_NAMESPACE_BEGIN

void vcv_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    ebs_registerCatalogued("vcv", &vcv_create);
  });
}

// One class a line.
ebs_Object* vcv_create(uint32 classIdA) {
  // Sorted by name, not by class number. A class added here also changes the names that the
  // library's test expects.
  return ebs_createOneOf<         //
      vcv_ConverterModule,        //
      vcv_ConverterPluginModule,  //
      vcv_FvcCatArr,              //
      vcv_RelatorPluginRelator,   //
      vcv_ScoredCue,              //
      vcv_SdkCue,                 //
      vcv_SdkCueRelator>("vcv_create", classIdA);
}

FACE_NAMESPACE_END
