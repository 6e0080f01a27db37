/*
 * Makes the classes of this library known to the catalogue, so that an object can be made from its
 * class id alone. vbf_initLib() registers vbf_create() under "vbf", and vbf_create() picks from a
 * fixed list of classes. vbf_initLib() has to run before the catalogue is asked for one of them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/AdvancedLocalScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Cascade.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/CompactFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/DenseFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanner.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/ScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TemplateFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TiledFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

FACE_NAMESPACE_BEGIN

void vbf_initLib() {
  // Shared by all callers, so initialising again, for instance from a library that builds on this
  // one, does not register twice.
  static ebs_Once once;
  once.run([] {
    // The library beneath goes first, so it is ready by the time classes of this one can be made.
    vde_initLib();
    ebs_registerCatalogued("vbf", &vbf_create);
  });
}

// One class a line.
ebs_Object* vbf_create(uint32 classIdA) {
  // A class that is not listed cannot be made here, so a new concrete class needs a line of its
  // own and the include that defines it. vbf_LocalDetector cannot stand in the list, since its
  // process() is pure virtual.
  return ebs_createOneOf<             //
      vbf_AdvancedLocalScanDetector,  //
      vbf_BitParam,                   //
      vbf_Cascade,                    //
      vbf_CoverFeature,               //
      vbf_FullFeature,                //
      vbf_I04Dns2x2Ftr,               //
      vbf_I04Dns2x4Ftr,               //
      vbf_I04Tld2x4Ftr,               //
      vbf_L00Tld1x1Ftr,               //
      vbf_L01Cpt4x4Ftr,               //
      vbf_L01Dns2x4Ftr,               //
      vbf_L01Raa2x2Ftr,               //
      vbf_L01Rao2x2Ftr,               //
      vbf_L01Roo2x2Ftr,               //
      vbf_L01Sum2x2Ftr,               //
      vbf_L01Tld1x1Ftr,               //
      vbf_L01Tld2x4Ftr,               //
      vbf_L04Cpt4x4Ftr,               //
      vbf_L04Cpt6x6Ftr,               //
      vbf_L04Dns2x2Ftr,               //
      vbf_L04Dns2x4Ftr,               //
      vbf_L04Dns3x3Ftr,               //
      vbf_L04Tld2x4Ftr,               //
      vbf_L06Dns3x3Ftr,               //
      vbf_L06Dns4x4Ftr,               //
      vbf_L06DnsNx4x4Ftr,             //
      vbf_LocalScanDetector,          //
      vbf_LocalScanInfo,              //
      vbf_LocalScanner,               //
      vbf_Loose1x8Feature,            //
      vbf_Loose2x4Feature,            //
      vbf_ScanDetector,               //
      vbf_Scanner,                    //
      vbf_Sequence,                   //
      vbf_W16Dns3x3Ftr,               //
      vbf_W16Dns4x4Ftr>("vbf_create", classIdA);
}

FACE_NAMESPACE_END
