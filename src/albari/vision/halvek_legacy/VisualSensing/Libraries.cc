/*
 * Makes the vision classes known by calling the init functions of ten libraries in turn. It keeps
 * no state of its own, so that a second call does nothing rests on those functions, such as the
 * ebs_Once in vmm_initLib().
 */
#include "albari/vision/halvek_legacy/VisualSensing/Libraries.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"

FACE_NAMESPACE_BEGIN

// All others come along with these.
void vbs_initAllLibs() {
  est_initLib();
  vcf_initLib();
  vcr_initLib();
  vcs_initLib();
  vfh_initLib();
  vfv_initLib();
  vgc_initLib();
  vin_initLib();
  // Also brings vcv_initLib(), which is why that is not called here.
  vmm_initLib();
  vqc_initLib();
}

FACE_NAMESPACE_END
