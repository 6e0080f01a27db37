/*
 * Ties the nodes of a mesh to their places in a photo and estimates from both how the photo was
 * lit. create() cuts out and shrinks the photo, moves the mesh into its pixels and records the
 * positions in refArrE; later moves change the mesh but not these. Entry i of refArrE belongs to
 * node i, so whatever adds, removes or reads nodes has to keep both arrays equally long. light()
 * takes normals and pixels from the recorded places and fits a direction and a constant to them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleMat.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DownscaleImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Scanlines.h"

FACE_NAMESPACE_BEGIN

namespace {

int32 grayOf(uint8 pixelA) { return pixelA; }
int32 grayOf(const ebs_RGBByte& pixelA) { return pixelA.gray(); }

// The mean of the pixels that a triangle covers, if there are any.
template <typename Image>
std::optional<double> brightness(const Image& imageA,
                                 const ets_Triangle3D& triangleA) {
  // The right end of a row is exclusive: from 3 to 6 it adds pixels 3, 4 and 5 and counts 3. A
  // triangle without pixels gives no value instead of a division by zero.
  int64 sum = 0;
  int64 count = 0;
  vtp_Scanlines(triangleA, imageA.rect())
      .forRows([&](int32 y, int32 left, int32 right) {
        for (int32 x = left; x < right; ++x) sum += grayOf(imageA.pixel(x, y));
        count += right - left;
      });
  if (count == 0) return {};
  return static_cast<double>(sum) / count;
}

// Signs are ignored, and a matrix without entries gives 0.
double largest(const ets_DoubleMat& matA) {
  double result = 0;
  for (const ets_DoubleVec& row : matA) {
    for (const double value : row) result = std::max(result, std::abs(value));
  }
  return result;
}

ets_FloatVec lightOf(const ets_Float3DVec& directionA, float restA) {
  ets_FloatVec light;
  for (const float value : {directionA.x, directionA.y, directionA.z, restA}) {
    light.append(value);
  }
  return light;
}

}  // namespace

// A model is a mesh, too, so the first cast alone would send models to setShape() and lose their
// texture. Only plain meshes go there.
ebs_Object& vtp_Model::operator=(const ebs_Object& objectA) {
  const auto* const mesh = ebs_cast<vtp_Mesh>(objectA);
  if (mesh == nullptr || ebs_cast<vtp_Model>(objectA) != nullptr) {
    return ebs_TmplRecord::operator=(objectA);
  }
  setShape(*mesh);
  return *this;
}

// Reads into a copy, so that this model stays unchanged if the stream is refused. The call names
// the base class, as a virtual one would end up here again.
esm_InStream& vtp_Model::read(esm_InStream& inA) {
  vtp_Model model = *this;
  model.ebs_TmplRecord::read(inA);
  if (model.refArrE.size() != model.nodeCount()) {
    inA.raiseParseError("%i places in the texture do not fit %i nodes",
                        model.refArrE.size(), model.nodeCount());
  }
  *this = model;
  return inA;
}

void vtp_Model::free() {
  vtp_Mesh::free();
  refArrE.free();
}

void vtp_Model::create(const vtp_Mesh& meshA, const eim_Image& textureA,
                       bool cropA, int32 downscaleA) {
  constexpr const char* kSignature =
      "void vtp_Model::create( const vtp_Mesh& meshA, const eim_Image& "
      "textureA, bool cropA, int32 downscaleA )";
  if (downscaleA < 1) throw ert_Error("%s:\ndownscaleA < 1", kSignature);
  ets_IntRect region = textureA.rect();
  if (cropA) region = ets_IntRect(meshA.bounds().intersect(region));
  if (region.width() < 1 || region.height() < 1) {
    throw ert_Error("%s:\nmeshA lies outside of textureA", kSignature);
  }
  // Has the class of the given image and is filled before any member changes, so an error up to
  // here leaves the model as it was.
  ebs_ObjectRef texture(textureA.classId());
  vde_DownscaleImageTrafo(region, downscaleA)
      .process(textureA, egp_SpatialGraph(), texture.object<eim_Image>());

  // Names the base class, because a plain assignment of a mesh would go through setShape(), which
  // refuses another number of nodes once there is a texture.
  vtp_Mesh::operator=(meshA);
  // The mesh follows the image, first by the corner of the region, then by the factor. With a
  // corner at (40, 60) and a factor of 2, a node at (100, 80, 10) goes to (60, 20, 10) and then to
  // (30, 10, 5). Only then may the positions be recorded as places in the texture.
  translate(-ets_Float3DVec(ets_Float2DVec(region.vecMin)));
  scale(static_cast<float>(1.0 / downscaleA));
  textureE = texture;
  refArrE = positions();
  texturePrincipalAltE = principalAlt();
}

// Without a texture the places simply follow the new mesh. With one they stay, and node i of the
// new mesh takes over place i, so the nodes must come in the same order; only their number is
// checked.
void vtp_Model::setShape(const vtp_Mesh& meshA) {
  if (!textureE.object()) {
    refArrE = meshA.positions();
  } else if (meshA.nodeCount() != nodeCount()) {
    throw ert_Error("%s:\n%i nodes instead of %i",
                    "void vtp_Model::setShape( const vtp_Mesh& meshA )",
                    meshA.nodeCount(), nodeCount());
  }
  vtp_Mesh::operator=(meshA);
}

// Both arrays grow at the end, so the returned index is valid in each of them.
int32 vtp_Model::addNode(const ets_Float3DVec& positionA, int32 idA) {
  refArrE.append(positionA);
  return vtp_Mesh::addNode(positionA, idA);
}

bool vtp_Model::removeNode(int32 indexA) {
  if (!vtp_Mesh::removeNode(indexA)) return false;
  // The mesh has already shrunk, so nodeCount() is the old index of the last node. With 5 nodes
  // and index 1, place 4 moves to 1, just as the mesh moved its node.
  refArrE[indexA] = refArrE[nodeCount()];
  refArrE.size(nodeCount(), true);
  return true;
}

// The places have depths as well, so the normal of this triangle is the one it had in the photo,
// however the mesh was moved since.
ets_Triangle3D vtp_Model::textureTriangle(const ets_Int3DVec& nodesA) const {
  ets_Triangle3D triangle;
  triangle.set(nodesA, refArrE);
  return triangle;
}

ets_FloatVec vtp_Model::noLight() { return lightOf({}, 1); }

ets_FloatVec vtp_Model::light(bool relativeA) const {
  constexpr const char* kSignature = "ets_FloatVec vtp_Model::light() const";
  if (!textureE.object()) {
    throw ert_Error("%s:\nmissing texture", kSignature);
  }
  // Least squares, in which each triangle that the photo shows counts once.
  constexpr int32 kSize = 4;
  ets_DoubleMat squares(kSize, kSize);
  squares.fill(0);
  ets_DoubleVec products;
  products.size(kSize, false);
  products.fill(0);
  // Picks the pixel type at run time and returns false if the texture is of neither class.
  const bool isKnown = eim_visit<eim_ByteImage, eim_RGBByteImage>(
      *textureE.object(), [&](const auto& image) {
        for (const ets_Int3DVec& nodes : triangles()) {
          const ets_Triangle3D triangle = textureTriangle(nodes);
          const ets_Float3DVec normal = triangle.normal().normalized();
          if (normal.z < 0) continue;
          // Faces at the edge of a photo lie partly beside it.
          const std::optional<double> gray = brightness(image, triangle);
          if (!gray) continue;
          const double row[kSize] = {normal.x, normal.y, normal.z, 1};
          // Sums up the normal equations. A normal of (0.6, 0, 0.8) with a brightness of 100 adds
          // 0.6 * 0.8 = 0.48 to squares[0][2] and 0.8 * 100 = 80 to products[2].
          for (int32 i = 0; i < kSize; ++i) {
            for (int32 j = 0; j < kSize; ++j) squares[i][j] += row[i] * row[j];
            products[i] += row[i] * *gray;
          }
        }
      });
  if (!isKnown) throw ert_Error("%s:\ninvalid texture", kSignature);

  // Normals that are told apart by their rounding only tell nothing.
  constexpr double kMaxCondition = 1e9;
  bool isRegular = false;
  const ets_DoubleMat inverse = squares.inverse(&isRegular);
  // In a flat mesh that faces the camera each row is (0, 0, 1, 1), so light from the front and
  // from everywhere cannot be told apart and there is no inverse. The product of the largest
  // entries estimates how close the matrix is to that. The negated comparison also rejects a
  // product that is not a number.
  if (!isRegular || !(largest(squares) * largest(inverse) < kMaxCondition)) {
    return noLight();
  }
  const ets_DoubleVec fit = inverse * products;
  ets_Float3DVec direction(ets_Double3DVec(fit[0], fit[1], fit[2]));
  if (relativeA) {
    ets_Float3DMat pose = principalAlt().mat;
    direction = pose.normalizeDet().invert().mapVec(direction);
  }
  return lightOf(direction, static_cast<float>(fit[3]));
}

FACE_NAMESPACE_END
