#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEST_MODEL_SET_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEST_MODEL_SET_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Files that recognise drawn persons, trained on 32 of them, in a folder that
// goes with the object:
//
//   reference.txt   where faces have their landmarks
//   creator.txt     describes a face by its pixels
//   quantizer.txt   puts them into 4 bits each
//   relator.txt     compares what the converter makes; two pictures of one
//                   person are more similar than 0.67, others less
//   converter.emd   a module that makes a vqc_AdvancedCue
//
//   const TestModelSet models;
//   const ebs_ObjectArr cues = models.convertPersons(12, 4);
//   models.relator().sim(cues.elementAs<evc_Cue>(0), ...
class TestModelSet {
 public:
  TestModelSet();
  ~TestModelSet();
  TestModelSet(const TestModelSet&) = delete;
  TestModelSet& operator=(const TestModelSet&) = delete;

  // Puts another file there, which may name the others.
  void write(const std::string& nameA, const std::string& textA) const;
  std::string path(const std::string& nameA) const;

  epi_GeneralModule module(const std::string& nameA = "converter.emd") const;
  vqc_AdvancedRelator relator() const;

  // The cues of so many pictures of each person, one person after the other.
  // Training knows none of them.
  ebs_ObjectArr convertPersons(int32 personsA, int32 picturesA) const;

 private:
  std::string folderE;
};

// What a module takes: the picture and its landmarks, approved.
epi_CommonDCR carrierOf(const TestPicture& pictureA);

// One of those whom convertPersons() converts.
TestPicture drawStranger(int32 personA, int32 pictureA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEST_MODEL_SET_H_
