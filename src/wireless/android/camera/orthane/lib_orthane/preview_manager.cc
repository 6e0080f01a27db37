/*
 * Turns a lens calibration or a set of options into meshes that warp preview images. The
 * constructor prepares one warper for each mode, SetMode picks among them, and GetMesh sends the
 * vertices of a regular grid through the one picked, in either direction. A failure, be it a
 * warper that cannot be created or a vertex that becomes infinite, is logged and replaced by the
 * identity, so callers get a usable mesh rather than an error. The image size has to be set before
 * a mesh is asked for, unless the options carry it.
 */
#include "wireless/android/camera/orthane/lib_orthane/preview_manager.h"

#include <cmath>
#include <utility>

#include "base/log.h"
#include "wireless/android/camera/common/plane_expression.h"

namespace wireless_android_camera {
namespace orthane {

using common::Vector2_32f;
using common::Vector2_32i;
using common::WarpMesh;

namespace {

// Takes over the warper, or puts an identity in its place, so that the entries of warpers_ can be
// used without asking whether creation worked.
std::unique_ptr<WarperBase> OrIdentity(
    util::StatusOr<std::unique_ptr<WarperBase>> warper) {
  if (warper.ok()) return *std::move(warper);
  LOG(ERROR) << "The image stays as it is: " << warper.status();
  return std::make_unique<IdentityWarper>();
}

util::StatusOr<std::unique_ptr<WarperBase>> CreateLensWarper(
    const OrthanePreviewProcessorOptions& options) {
  return LensCorrectionWarp::Create(std::make_unique<IdentityWarper>(),
                                    options.geometric_calibration());
}

// One NaN or infinite coordinate is enough to fail.
bool AllFinite(const WarpMesh& mesh) {
  const common::Plane<float, 2>& vertices = mesh.GridData();
  for (int32_t row = 0; row < vertices.Height(); ++row) {
    for (int32_t column = 0; column < vertices.Width(); ++column) {
      const Vector2_32f& vertex = vertices.At(column, row);
      if (!std::isfinite(vertex.x()) || !std::isfinite(vertex.y())) {
        return false;
      }
    }
  }
  return true;
}

}  // namespace

std::unique_ptr<OrthanePreviewManager> OrthanePreviewManager::Create(
    const GeometricCalibration& calibration) {
  OrthanePreviewProcessorOptions options;
  // Only the warp type and the calibration are set here; the image size stays at its default until
  // SetImageSize.
  options.set_warp_type(OrthanePreviewProcessorOptions::LENS_CORRECTION);
  *options.mutable_geometric_calibration() = calibration;
  return std::unique_ptr<OrthanePreviewManager>(
      new OrthanePreviewManager(options));
}

OrthanePreviewManager::OrthanePreviewManager(
    const OrthanePreviewProcessorOptions& options)
    : options_(options) {
  // The warpers are built once, here. A size set later changes the grid in GetMesh but does not
  // rebuild them.
  warpers_[kConfigured] = CreateWarper(options_, options_.warp_type());
  warpers_[kIdentity] = std::make_unique<IdentityWarper>();
  warpers_[kFastLensCorrection] = OrIdentity(CreateLensWarper(options_));
  util::StatusOr<std::unique_ptr<WarperBase>> lens = CreateLensWarper(options_);
  // Has to be read before the next line moves the result away, because OrIdentity hides whether
  // the lens could be created.
  has_lens_ = lens.ok();
  warpers_[kHighQualityLensCorrection] = OrIdentity(std::move(lens));
}

void OrthanePreviewManager::SetMode(int32_t mode) {
  // mode_ is an index into warpers_, so a value out of range must not be stored. The previous mode
  // stays in force.
  if (mode < 0 || mode >= kNumberOfModes) {
    LOG(ERROR) << "No face-correction mode " << mode << ", staying with "
               << mode_ << ".";
    return;
  }
  mode_ = mode;
}

void OrthanePreviewManager::SetImageSize(const Vector2_32i& size) {
  options_.set_image_width(size.x());
  options_.set_image_height(size.y());
}

void OrthanePreviewManager::SetImageTransform(const Vector2_32f& offset,
                                              float scale) {
  // Reaches only the warper of the current mode. The others keep their own transform, so the mode
  // has to be chosen first.
  warpers_[mode_]->SetImageTransform(offset, scale);
}

common::LookupMesh OrthanePreviewManager::GetLookupMesh() const {
  // For each vertex of the corrected image, where to read in the captured one. GetPlacementMesh
  // asks the opposite question, and the separate return types keep the two from being confused.
  return common::LookupMesh(GetMesh(&WarperBase::ToCaptured));
}

common::PlacementMesh OrthanePreviewManager::GetPlacementMesh() const {
  return common::PlacementMesh(GetMesh(&WarperBase::ToCorrected));
}

WarpMesh OrthanePreviewManager::GetMesh(PointWarp warp) const {
  const Vector2_32f image_size =
      Vector2_32i{options_.image_width(), options_.image_height()}
          .Cast<float>();
  // Five columns of vertices enclose four cells; in an image 400 wide they lie at 0, 100, 200, 300
  // and 400. Both grid counts have to be at least 2, or there is no cell to divide the image by.
  const Vector2_32i cells{options_.grid_cols() - 1, options_.grid_rows() - 1};
  const WarpMesh identity(cells.x(), cells.y(),
                          image_size / cells.Cast<float>());

  const WarperBase& warper = *warpers_[mode_];
  WarpMesh mesh = identity;
  // Inclusive bounds, since there is one more vertex than cells in each direction.
  for (int32_t row = 0; row <= cells.y(); ++row) {
    for (int32_t column = 0; column <= cells.x(); ++column) {
      Vector2_32f& vertex = mesh.GridData().At(column, row);
      // The vertex holds its own position on the regular grid until the warp replaces it.
      vertex = (warper.*warp)(vertex);
    }
  }
  // The whole mesh is given up for one bad vertex, as a mixture would tear the image. This comes
  // before the normalisation, so that the substitute is normalised too.
  if (!AllFinite(mesh)) {
    LOG(ERROR) << "The lens carries points to infinity, so the image stays as "
                  "it is.";
    mesh = identity;
  }
  if (options_.normalize_mesh()) NormalizeMesh(image_size, &mesh);
  return mesh;
}

std::unique_ptr<WarperBase> CreateWarper(
    const OrthanePreviewProcessorOptions& options, int32_t warp_type) {
  switch (warp_type) {
    case OrthanePreviewProcessorOptions::INVALID:
      LOG(ERROR) << "Invalid warp type.";
      return std::make_unique<IdentityWarper>();
    case OrthanePreviewProcessorOptions::IDENTITY:
      return std::make_unique<IdentityWarper>();
    case OrthanePreviewProcessorOptions::LENS_CORRECTION:
      return OrIdentity(CreateLensWarper(options));
    case OrthanePreviewProcessorOptions::STEREOGRAPHIC:
      // The stereographic warp is laid over the lens correction. Without a usable lens it works on
      // the identity; if it cannot be created itself, the result is a plain identity, without the
      // lens correction.
      return OrIdentity(StereographicWarp::Create(
          OrIdentity(CreateLensWarper(options)),
          {options.image_width(), options.image_height(),
           options.diagonal_fov(), /*strength=*/0}));
    default:
      LOG(ERROR) << "Unknown or not-ready warp_type: " << warp_type << ".";
      return std::make_unique<IdentityWarper>();
  }
}

// Maps pixels to -0.5 to 0.5 across the image, in place. At a width of 400, the vertex at 100
// becomes 0.25 and then -0.25; the shift has to follow the scaling, as it is measured in image
// widths.
void NormalizeMesh(const Vector2_32f& image_size, WarpMesh* mesh) {
  common::Plane<float, 2>& vertices = mesh->GridData();
  if (All(image_size > Vector2_32f::Zero())) {
    vertices *= Vector2_32f{1 / image_size.x(), 1 / image_size.y()};
    vertices -= Vector2_32f{0.5f, 0.5f};
    return;
  }
  LOG(ERROR) << "Invalid image_size.";
  // Without a valid size the pixel positions mean nothing, so they are dropped and a regular grid
  // over a unit square is built from the number of vertices: five columns give -0.5, -0.25, 0,
  // 0.25 and 0.5.
  const Vector2_32i cells = vertices.Size() - Vector2_32i{1, 1};
  WarpMesh identity(cells.x(), cells.y(),
                    Vector2_32f{1, 1} / cells.Cast<float>());
  vertices = identity.GridData() - Vector2_32f{0.5f, 0.5f};
}

}  // namespace orthane
}  // namespace wireless_android_camera
