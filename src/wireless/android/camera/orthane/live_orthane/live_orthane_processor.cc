/*
 * Turns the face boxes of a frame into a mesh that corrects the faces and leaves the border in
 * place. Create sets up the modules that the use case names and gives no processor if one of them
 * fails. Process then pads the boxes, gets a subject mask from the segmenter, samples it into
 * weights and lets the optimizer find a mesh between the identity and a target mesh for the crop.
 * The target is kept from frame to frame until the request changes; the output starts from the
 * identity each time.
 */
#include "wireless/android/camera/orthane/live_orthane/live_orthane_processor.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "base/log.h"
#include "util/task/status_builder.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/orthane/modules/face_box_segmenter.h"
#include "wireless/android/camera/orthane/modules/face_boxes.h"
#include "wireless/android/camera/orthane/modules/gradient_optimizer.h"
#include "wireless/android/camera/orthane/modules/portrait_segmenter_wrapper.h"
#include "wireless/android/camera/orthane/modules/sparse_optimizer.h"

namespace wireless_android_camera {
namespace orthane {

using common::LookupMesh;
using common::PixelBox;
using common::Vector2_32f;
using common::Vector2_32i;
using lib_face::FaceInfo;

namespace {

// The three factories share one enum, so a module of another kind, or a type that was never set,
// ends in the default branch and becomes an error.
util::StatusOr<std::unique_ptr<Segmenter>> CreateSegmenter(ModuleType type) {
  switch (type) {
    case FACE_BOX_SEGMENTER:
      return std::make_unique<FaceBoxSegmenter>(FaceBoxSegmenterOptions());
    case PORTRAIT_SEGMENTER:
      return std::make_unique<PortraitSegmenterWrapper>();
    default:
      return util::InvalidArgumentError("Invalid segmenter_type option.");
  }
}

util::StatusOr<std::unique_ptr<FaceWeightSampler>> CreateWeightSampler(
    ModuleType type, const FaceWeightSamplerOptions& options) {
  switch (type) {
    case FACE_WEIGHT_SAMPLER:
      return std::make_unique<FaceWeightSampler>(options);
    case NEAREST_FACE_WEIGHT_SAMPLER:
      return std::make_unique<NearestFaceWeightSampler>(options);
    default:
      return util::InvalidArgumentError("Invalid mask_sampler_type option.");
  }
}

util::StatusOr<std::unique_ptr<MeshOptimizer>> CreateOptimizer(
    ModuleType type) {
  switch (type) {
    case GRADIENT_OPTIMIZER:
      return std::make_unique<GradientOptimizer>();
    case SPARSE_OPTIMIZER:
      return std::make_unique<SparseOptimizer>();
    default:
      return util::InvalidArgumentError("Invalid optimizer_type option.");
  }
}

// Boxes hold left, right, top, bottom in fractions of the image. The argument is a copy: padding
// the stored faces themselves would make them grow with each Process.
FaceInfo WithPadding(FaceInfo faces, const Vec2d& padding) {
  const float x = padding.x();
  const float y = padding.y();
  for (auto& face_box : faces.face_boxes) face_box += {-x, x, -y, y};
  return faces;
}

std::vector<PixelBox> ToPixels(const FaceInfo& faces,
                               const Vector2_32i& image_size) {
  std::vector<PixelBox> boxes;
  for (const auto& face_box : faces.face_boxes) {
    PixelBox box = FaceBoxToPixels(face_box, image_size);
    // One box for each face, in the same order. The right and bottom edges move on by a pixel
    // before ToCells rounds them up.
    ++box.right;
    ++box.bottom;
    boxes.push_back(box);
  }
  return boxes;
}

// The border of the mesh stays in its place, whatever faces do. They let go of
// it over two cells: else these could fold, and the mesh would jump when a face
// comes near. Weights are squared later, so a small one is needed in between.
void FadeToBorder(common::Plane<float, 1>* weights) {
  const int32_t last_x = weights->Width() - 1, last_y = weights->Height() - 1;
  for (int32_t y = 0; y <= last_y; ++y) {
    for (int32_t x = 0; x <= last_x; ++x) {
      const int32_t distance = std::min({x, y, last_x - x, last_y - y});
      // The outermost vertices get 0, the next ones a quarter, which is 1/16 once squared. From
      // distance 2 on the weight stays as it is.
      if (distance < 2) weights->At(x, y) *= 0.25f * distance;
    }
  }
}

// The vertices of the faces, with one more on each side: that far their weights
// fade out. Without it, the mesh would jump whenever a face leaves a cell.
std::vector<PixelBox> ToCells(std::vector<PixelBox> boxes,
                              const Vector2_32f& cell_size) {
  for (PixelBox& box : boxes) {
    // Left and top are the first vertex, right and bottom one past the last. With cells of 125
    // pixels, a box from 130 to 370 gives 1 and 3 + 1: vertices 1 to 3, of which only 2 lies
    // within the face. Rounding down also takes -60 to -1, not to 0.
    box = {TruncatePosition(std::floor(box.left / cell_size.x())),
           TruncatePosition(std::floor(box.top / cell_size.y())),
           TruncatePosition(std::ceil(box.right / cell_size.x())) + 1,
           TruncatePosition(std::ceil(box.bottom / cell_size.y())) + 1};
  }
  return boxes;
}

}  // namespace

std::unique_ptr<LiveOrthaneProcessor> LiveOrthaneProcessor::Create(
    const CameraInfo& camera_info, const UseCaseOptions& use_case_options) {
  // The constructor is private, out of reach for make_unique.
  std::unique_ptr<LiveOrthaneProcessor> processor(
      new LiveOrthaneProcessor(camera_info, use_case_options));
  const util::Status status = processor->Initialize();
  if (!status.ok()) {
    LOG(INFO) << "Failed to create LiveOrthaneProcessor: " << status.message();
    return nullptr;
  }
  return processor;
}

// The factory gets the address of the options while they are still empty, so it can be asked for
// meshes only after this body has run. options_ must stay declared before mesh_factory_, and the
// processor must not move to another address.
LiveOrthaneProcessor::LiveOrthaneProcessor(
    const CameraInfo& camera_info, const UseCaseOptions& use_case_options)
    : mesh_factory_(&options_) {
  *options_.mutable_camera_info() = camera_info;
  *options_.mutable_use_case_options() = use_case_options;
}

// The order decides which error is reported when several things are wrong: segmenter, identity
// mesh, target mesh, sampler, optimizer.
util::Status LiveOrthaneProcessor::Initialize() {
  const UseCaseOptions& use_case = options_.use_case_options();
  const PipelineOptions& pipeline = use_case.pipeline_options();
  ASSIGN_OR_RETURN(segmenter_, CreateSegmenter(pipeline.segmenter_type()));
  ASSIGN_OR_RETURN(initial_mesh_, mesh_factory_.CreateIdentityMesh());
  output_mesh_ = initial_mesh_;
  // A camera that could not take any frame is refused right away.
  FrameRequest whole_sensor;
  *whole_sensor.mutable_crop_rect() = options_.camera_info().sensor_rect();
  RETURN_IF_ERROR(mesh_factory_.CreateTargetMesh(whole_sensor).status());

  const Vector2_32i image_size = mesh_factory_.ImageSize();
  FaceWeightSamplerOptions sampler_options = {
      image_size, mesh_factory_.GridSize(), mesh_factory_.CellSize(), {}};
  if (use_case.has_modulator_option()) {
    // Radius and softness are fractions of the longer side: for 4000 by 3000, a radius of 0.5
    // means 2000 pixels.
    const double unit = std::max(image_size.x(), image_size.y());
    sampler_options.modulation = {
        static_cast<float>(use_case.modulator_option().center_radius() * unit),
        static_cast<float>(use_case.modulator_option().softness() * unit)};
  }
  ASSIGN_OR_RETURN(
      weight_sampler_,
      CreateWeightSampler(pipeline.mask_sampler_type(), sampler_options));
  ASSIGN_OR_RETURN(optimizer_, CreateOptimizer(pipeline.optimizer_type()));
  return util::OkStatus();
}

void LiveOrthaneProcessor::SetFrameRequest(const FrameRequest& request) {
  // Process builds a target mesh only when there is none, so a new crop has to drop the old one.
  // An equal request keeps it and saves the work.
  if (request.SerializeAsString() != frame_request_.SerializeAsString()) {
    target_mesh_.reset();
  }
  frame_request_ = request;
}

void LiveOrthaneProcessor::SetFaceInfo(const FaceInfo& faces) {
  external_faces_ = faces;
}

void LiveOrthaneProcessor::SetImage(const ImageBufferPtr& image) {
  image_ = image;
}

util::Status LiveOrthaneProcessor::Process() {
  // Comes before anything that can fail, so that each early return leaves a mesh that moves
  // nothing rather than that of the last frame.
  output_mesh_ = initial_mesh_;
  if (!external_faces_.has_value()) {
    return util::InternalError("External face info not provided.");
  }
  const UseCaseOptions& use_case = options_.use_case_options();
  const FaceInfo faces =
      WithPadding(*external_faces_, use_case.face_box_padding());
  // Without faces the frame request is not even looked at, so an impossible one passes here.
  if (faces.face_boxes.empty()) return util::OkStatus();
  // A failure leaves this empty, and the next call tries again.
  if (!target_mesh_.has_value()) {
    ASSIGN_OR_RETURN(target_mesh_,
                     mesh_factory_.CreateTargetMesh(frame_request_));
  }

  if (image_.has_value()) segmenter_->SetImagePtr(&*image_);
  // The segmenter and the sampler get pointers to locals, which end with this call. Both must be
  // set anew before CreateMask and Sample run again.
  segmenter_->SetFaceInfoPtr(&faces);
  const common::Plane<uint8_t, 1> mask = segmenter_->CreateMask();
  weight_sampler_->SetSubjectMaskPtr(&mask);
  const std::vector<PixelBox> face_boxes =
      ToPixels(faces, mesh_factory_.ImageSize());
  common::Plane<float, 1> weights =
      weight_sampler_->Sample(face_boxes, /*lens=*/std::nullopt);
  FadeToBorder(&weights);

  // Cells and the equal weights of 1 must match in number, one for each face. The vertex weights
  // follow once the optimizer knows the meshes.
  optimizer_->Initialize(initial_mesh_, *target_mesh_, /*homography_warps=*/{},
                         ToCells(face_boxes, initial_mesh_.CellSize()),
                         std::vector<float>(face_boxes.size(), 1.0f),
                         use_case.pipeline_options().mesh_optimizer_options());
  optimizer_->SetWeights(weights);
  output_mesh_.GridData() = optimizer_->Optimize();
  return util::OkStatus();
}

}  // namespace orthane
}  // namespace wireless_android_camera
