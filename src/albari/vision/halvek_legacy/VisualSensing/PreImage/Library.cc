/*
 * Makes the classes of this library known to the catalogue, so that objects can be created from
 * their class ids.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPreImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/PreImageTest.h"

FACE_NAMESPACE_BEGIN

void vpi_initLib() {
  static ebs_Once once;
  once.run([] {
    // The libraries that this one builds on come first, and ebs_Once keeps repeated calls from
    // registering again.
    vbs_initLib();
    eim_initLib();
    ebs_registerCatalogued("vpi", &vpi_create);
  });
}

// One class a line.
ebs_Object* vpi_create(uint32 classIdA) {
  // A new class has to be listed here to be created by its id.
  return ebs_createOneOf<      //
      vpi_Jpv,                 //
      vpi_JpvParam,            //
      vpi_JpvPreImage,         //
      vpi_JpvPreImageCreator,  //
      vpi_PreImageTest>("vpi_create", classIdA);
}

FACE_NAMESPACE_END
