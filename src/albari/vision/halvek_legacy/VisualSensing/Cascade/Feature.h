#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_FEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_FEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"

FACE_NAMESPACE_BEGIN

// The signature has "%s" in place of the class, "%f" in place of its family,
// such as "vlf", and "%e" in place of the class of a feature's elements. The
// detail may follow the reason.
ert_Error vbs_error(const char* signatureA, const ebs_ClassId& cidA,
                    const char* reasonA, const char* detailA = "");

// How many pixels two features may be apart that tolerate such a shift each.
int32 vbs_transRange(float transDevA);

// The interface of features, which two families of detectors have each for a
// patch of its own: vlf_Feature for grey images, vcf_Feature for colour.
//
// A feature looks at a window of an image, in which it may see what it was
// trained for, such as a face. Features are cascades: each stage adds to the
// activity, and rejects the window if there is too little of it, so that most
// windows take a few steps only. Features differ in what they can tell about
// themselves; what one cannot, raises.
template <typename Self, typename PatchType, typename OpinionType,
          typename SpecsType>
class vbs_TmplFeature : public ebs_TmplInterface<Self> {
 public:
  using Patch = PatchType;
  using Opinion = OpinionType;
  using Specs = SpecsType;

  // By how many pixels the window may miss what it shows.
  virtual int32 transRange() const { return vbs_transRange(specs().transDev); }
  virtual int32 atoms() const { throw notAvailable("int32 %s::atoms() const"); }
  virtual int32 stages() const {
    throw notAvailable("int32 %s::stages() const");
  }
  // How many of the stages are used.
  virtual int32 activeStages() const {
    throw notAvailable("int32 %s::activeStages() const");
  }
  virtual void activeStages(int32) {
    throw missing("void %s::activeStages( int32 stagesA )",
                  "Function is not available in ");
  }
  virtual void resetActiveStages() {
    throw missing("void %s::resetActiveStages()",
                  "Function is not available in ");
  }
  // How many wrong windows pass so many stages.
  virtual float fpr(int32) const {
    throw notAvailable("float %s::fpr( int32 stagesA ) const");
  }
  virtual const Specs& specs() const {
    throw notAvailable("const %f_Specs& %s::specs() const");
  }
  virtual void specs(const Specs&) {
    throw missing("void %s::specs( const %f_Specs& specsA ) const",
                  "cannot set specs in ");
  }
  // The smallest window that it can look at.
  virtual int32 patchWidth() const {
    throw missing("virtual int32 %s::patchWidth() const",
                  "Function is not available in ");
  }
  virtual int32 patchHeight() const {
    throw missing("virtual int32 %s::patchHeight() const",
                  "Function is not available in ");
  }
  // Raises if its data contradict each other.
  virtual void checkIntegrity() const {
    throw missing("void %s::checkIntegrity() const",
                  "Function is not available in ");
  }

  // Of all stages in use, whether or not they reject the window.
  virtual float activity(const Patch& patchA) const = 0;
  // Adds to the opinion, which callers make anew for each window. These four
  // return a vbs_Status.
  virtual int32 evaluate(const Patch& patchA, Opinion& opinionA) const = 0;
  virtual int32 test(const Patch& patchA) const {
    Opinion opinion;
    return evaluate(patchA, opinion);
  }
  // For callers who know by what the window has to be multiplied to have a
  // standard deviation of 1. Features may do without.
  virtual int32 evaluate(const Patch& patchA, float, Opinion& opinionA) const {
    return evaluate(patchA, opinionA);
  }
  virtual int32 test(const Patch& patchA, float invDevA) const {
    Opinion opinion;
    return evaluate(patchA, invDevA, opinion);
  }

  // Change what it looks for: turned by a multiple of 90 degrees, or as a
  // mirror shows it, where the sides (0) or top and bottom (90) change places.
  virtual void roll(float angleA) = 0;
  virtual void mirror(float angleA) = 0;

 private:
  ert_Error notAvailable(const char* signatureA) const {
    return missing(signatureA, "function is not available in ");
  }
  ert_Error missing(const char* signatureA, const char* reasonA) const {
    return vbs_error(signatureA, Self::staticClassId(), reasonA,
                     this->classId().name);
  }
};

// A copy that can be changed. Feature is the interface of a family.
template <typename Feature>
ert_TmplPtr<Feature> vbs_clone(const Feature& featureA) {
  const ebs_ObjectPtr clone = featureA.clone();
  return ert_TmplPtr<Feature>(static_cast<Feature*>(clone.objectPtr));
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_FEATURE_H_
