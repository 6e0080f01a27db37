/*
 * Derives a model's options from its file name alone. FindModelType looks for markers that tell
 * the source and whether one or several subjects fit in a pass; PortraitSegmenterOptionsForModel
 * then starts from CommonOptions and lets the source set the tensor names and change range,
 * resizing, sigma or GPU use. A name that lacks either marker and is not in the legacy list is
 * fatal, so a new family needs an entry in kSources and a case in the switch.
 */
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.h"

#include <algorithm>
#include <iterator>

#include "absl/strings/match.h"
#include "absl/strings/string_view.h"
#include "base/check.h"
#include "base/file_path.h"

namespace brivane {
namespace {

enum class SourceType {
  kUnknown,
  kLegacy,
  kNori,
  kNoriConverted,
  kCclf,
  kOmb,
  kAuthorModel
};
enum class SubjectType { kUnknown, kSingleSubject, kMultiSubject };

// Both start as unknown, and what no marker sets stays so; PortraitSegmenterOptionsForModel turns
// that into a fatal error.
struct ModelType {
  SourceType source = SourceType::kUnknown;
  SubjectType subject = SubjectType::kUnknown;
};

constexpr absl::string_view kLegacyModels[] = {
    "2017-09-11-seg-170906-refined-cleaned-syn-b10-lr0.001.59743464.fb.pb",
    "tflite_2017-09-11-seg.fb",
    "2017-06-20-seg-lr0.1-wsn.20615304.pb",
};

// The first one that a name contains counts.
constexpr struct {
  const char* marker;
  SourceType type;
} kSources[] = {
    {"_cclf_", SourceType::kCclf},
    {"_nori_", SourceType::kNori},
    {"_noriConverted_", SourceType::kNoriConverted},
    {"_omb_", SourceType::kOmb},
    {kAuthorMarker, SourceType::kAuthorModel},
};

ModelType FindModelType(absl::string_view file_name) {
  // Legacy names have neither kind of marker, so they are compared whole, before the search.
  if (std::count(std::begin(kLegacyModels), std::end(kLegacyModels),
                 file_name) > 0) {
    return {SourceType::kLegacy, SubjectType::kSingleSubject};
  }
  ModelType type;
  // The order of kSources decides: "x_nori_y_cclf_single-subject_1.fb" is kCclf, which stands
  // before kNori. The closing underscore keeps "_nori_" from matching "_noriConverted_".
  for (const auto& source : kSources) {
    if (absl::StrContains(file_name, source.marker)) {
      type.source = source.type;
      break;
    }
  }
  // Markers may share an underscore, as in "_standin_multi-subject_", since each search covers the
  // whole name.
  if (absl::StrContains(file_name, "_multi-subject_")) {
    type.subject = SubjectType::kMultiSubject;
  } else if (absl::StrContains(file_name, "_single-subject_")) {
    type.subject = SubjectType::kSingleSubject;
  }
  return type;
}

PortraitSegmenterOptions CommonOptions() {
  PortraitSegmenterOptions options;
  auto* const input = options.mutable_input_tensor();
  input->set_channels(4);
  input->set_type(PortraitSegmenterOptions::FLOAT);
  input->set_width(256);
  input->set_height(256);
  // RunSegmentationPass accepts no other size.
  input->set_batch_size(1);
  input->mutable_padding_color()->set_r(0);
  input->mutable_padding_color()->set_g(0);
  input->mutable_padding_color()->set_b(0);
  input->set_min_value(-0.5f);
  input->set_max_value(0.5f);
  input->set_resize_type(PortraitSegmenterOptions::FIT_CENTERED);
  options.set_gaussian_sigma(21);
  options.set_use_gpu(false);
  options.set_gpu_delegate_flag(false);
  // Without faces SegmentPortrait then fills the mask with 255.
  options.set_zero_faces_behavior(
      PortraitSegmenterOptions::ASSUME_ALL_FOREGROUND);
  return options;
}

void SetTensorNames(const char* input, const char* output,
                    PortraitSegmenterOptions* options) {
  options->mutable_input_tensor()->set_name(input);
  options->mutable_output_tensor()->set_name(output);
}

}  // namespace

PortraitSegmenterOptions PortraitSegmenterOptionsForModel(
    const std::string& model_path) {
  CHECK(!model_path.empty()) << "You must specify a model path.";
  // Folders don't count: a path that ends in a slash has no marker in its base name and fails the
  // next check.
  const ModelType type = FindModelType(base::FileBasename(model_path));
  CHECK(type.source != SourceType::kUnknown)
      << "Was not able to determine the source type for: " << model_path;
  CHECK(type.subject != SubjectType::kUnknown)
      << "Was not able to determine the subject type for: " << model_path;

  constexpr char kSingleSubjectInput[] =
      "Model/Predict/concat_last_stage_with_target_center";
  constexpr char kMask[] = "output_segmentation_3";
  const bool multi_subject = type.subject == SubjectType::kMultiSubject;
  PortraitSegmenterOptions options = CommonOptions();
  options.set_model_path(model_path);
  // SegmentPortrait runs the model once for each group of this size, so five centers take two runs
  // with 4 and five with 1.
  options.set_subjects_per_pass(multi_subject ? 4 : 1);
  // There is no default case, so compilers can warn when a new SourceType is not handled.
  switch (type.source) {
    case SourceType::kLegacy:
      SetTensorNames(kSingleSubjectInput, kMask, &options);
      break;
    case SourceType::kNori:
      SetTensorNames(
          multi_subject ? "Model/Predict/concat" : kSingleSubjectInput, kMask,
          &options);
      break;
    case SourceType::kNoriConverted:
      SetTensorNames("input", kMask, &options);
      options.set_use_gpu(true);
      break;
    case SourceType::kCclf:
      SetTensorNames("images_and_heatmaps", "predictions", &options);
      options.mutable_input_tensor()->set_resize_type(
          PortraitSegmenterOptions::FIT_UPRIGHT_TOP_LEFT);
      options.mutable_input_tensor()->set_min_value(-1);
      options.mutable_input_tensor()->set_max_value(1);
      break;
    case SourceType::kOmb:
      SetTensorNames("input", "Model/Predict/Stage_3/expand1/Pred/BiasAdd_1",
                     &options);
      options.set_use_gpu(true);
      break;
    case SourceType::kAuthorModel:
      SetTensorNames("input", kMask, &options);
      options.set_gaussian_sigma(5);
      options.set_use_gpu(true);
      break;
    case SourceType::kUnknown:
      break;  // Checked above.
  }
  return options;
}

}  // namespace brivane
