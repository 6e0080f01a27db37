#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VECTORCONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VECTORCONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"

FACE_NAMESPACE_BEGIN

// What converters have in common that describe a face by a vector, and store
// it as a cue with the number of the image. Command:
//
//   "get template id"  a uint32, or an ebs_IntObj where arguments are a list
class vfr_VectorConverter : public epi_Module {
 public:
  bool executes(const ebs_String& commandA) const override;
  ebs_ObjectPtr execute(const ebs_String& commandA,
                        const ebs_ObjectList& argumentsA) override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;

  ebs_ObjectRef landmarker;  // An epi_Module that places landmarks anew.
  // An ebs_ObjectSet, or none. Holds what becomes of the vector: under 1 a
  // collection of ets_VectorMaps, under 2 and 3, as ebs_FloatObj, the centre
  // and the factor of the cue's logistic function.
  ebs_ObjectRef cueMapper;
  int32 cueBits = 32;  // For each feature. Only with 32 they stay floats.

 protected:
  enum CueMapperId { kMaps = 1, kFermiCenter = 2, kFermiFactor = 3 };

  // Only cues with the same one can be compared.
  virtual uint32 templateId() const = 0;

  // The steps of the work. Errors begin with the signature.
  void placeLandmarks();
  // Null if there is none.
  const ebs_ObjectSet* mapper(const char* signatureA) const;
  static void map(const ebs_ObjectSet& mapperA, evc_FloatCue& cueA);
  // Leaves at most so many features; -1 for all.
  static void cut(ets_FloatVec& vecA, int32 sizeA);
  void storeFloatCue(const evc_FloatCue& cueA);
  void storeCue(const ebs_Object& cueA);

 private:
  struct TemplateId {
    uint32 value = 0;
  };

  ebs_Temporary<TemplateId> templateIdE;  // What the command returned last.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VECTORCONVERTER_H_
