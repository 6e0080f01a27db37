#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_MODEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_MODEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Mesh.h"

FACE_NAMESPACE_BEGIN

// A face with its skin: a mesh that keeps the photo it was fitted to, and where
// in there each node was. It can then be turned, or take another shape.
//
//   mesh.fitToGraph(landmarks);
//   vtp_Model face(mesh, photo, true, 1);
//   face.transform(turn, face.center());
class vtp_Model : public ebs_TmplRecord<vtp_Model, vtp_Mesh> {
 public:
  FACE_CLASS_ID(vtp_Model)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("texture =               ", selfA.textureE);
    visitA("ref arr =               ", selfA.refArrE);
    visitA("texture principal alt = ", selfA.texturePrincipalAltE);
  }

  vtp_Model() = default;
  // See create().
  vtp_Model(const vtp_Mesh& meshA, const eim_Image& textureA, bool cropA,
            int32 downscaleA) {
    create(meshA, textureA, cropA, downscaleA);
  }

  // Takes plain meshes, too: see setShape().
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Raises unless each node has a place in the texture.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // Takes a mesh that was fitted to a grey or RGB image, and the image, or only
  // the part behind the mesh, shrunk by a whole factor. The mesh then lies in
  // the pixels of the texture. Raises if there is no such part.
  void create(const vtp_Mesh& meshA, const eim_Image& textureA, bool cropA,
              int32 downscaleA);
  // Becomes another mesh and keeps the texture. Raises if that has more nodes
  // or fewer.
  void setShape(const vtp_Mesh& meshA);

  int32 addNode(const ets_Float3DVec& positionA, int32 idA) override;
  bool removeNode(int32 indexA) override;

  // Raises if there is none.
  const eim_Image& texture() const { return textureE.object<eim_Image>(); }
  // A triangle as it lies in the texture.
  ets_Triangle3D textureTriangle(const ets_Int3DVec& nodesA) const;

  // How the photo was lit: x, y and z towards the light, as long as it is
  // strong, and the light from everywhere. The brightness of a surface is about
  // normal * light + rest. Relative light is seen from the face, not from the
  // camera. Without enough directions to tell, noLight().
  ets_FloatVec light(bool relativeA) const;
  static ets_FloatVec noLight();

 private:
  ebs_ObjectRef textureE;
  ets_Float3DVecArr refArrE;
  ets_Float3DAlt texturePrincipalAltE = ets_Float3DAlt().setIdentity();
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_MODEL_H_
