/*
 * Registers the classes of this library under the name "vmm" and creates them from their ids.
 */
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/ModelSimMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModelManager.h"

FACE_NAMESPACE_BEGIN

void vmm_initLib() {
  static ebs_Once once;
  once.run([] {
    // vmm_WgtModel derives from vcv_Model, whose library is made known first.
    vcv_initLib();
    ebs_registerCatalogued("vmm", &vmm_create);
  });
}

// One class a line.
ebs_Object* vmm_create(uint32 classIdA) {
  // A new class of this library has to be added here, or vmm_create() cannot make it.
  return ebs_createOneOf<  //
      vmm_LogSizeSimMap,   //
      vmm_ModelSimMap,     //
      vmm_WgtCue,          //
      vmm_WgtModel,        //
      vmm_WgtModelManager>("vmm_create", classIdA);
}

FACE_NAMESPACE_END
