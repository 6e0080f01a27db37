#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_RENDERER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_RENDERER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

FACE_NAMESPACE_BEGIN

enum vtp_TextureRenderMethod : int32 {
  vtp_TEXTURE_PLAIN = 0,
  // Each triangle, or the same one on the other side of the face, whichever the
  // photo shows better.
  vtp_TEXTURE_BETTER_SIDE = 1,
  // Both, each as much as the photo shows of it there.
  vtp_TEXTURE_BLEND = 2,
};

// Draws meshes as lit surfaces, and models with the skin from their photo.
//
//   vtp_Renderer renderer;
//   eim_RGBByteImage portrait;
//   renderer.render(face, portrait, 128, 128);
//
// What is closer has a smaller z.
class vtp_Renderer : public ebs_TmplRecord<vtp_Renderer> {
 public:
  FACE_CLASS_ID(vtp_Renderer)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("background color =      ", selfA.backgroundColor);
    visitA("fallback color =        ", selfA.fallbackColor);
    visitA("light color =           ", selfA.lightColor);
    visitA("light vec =             ", selfA.lightVec);
    visitA("ambient intensity =     ", selfA.ambientIntensity);
    visitA("show texture =          ", selfA.showTexture);
    visitA("render inside =         ", selfA.renderInside);
    visitA("render reversed =       ", selfA.renderReversed);
    visitA("interpolate reversed =  ", selfA.interpolateReversed);
    visitA("texture render method = ", selfA.textureRenderMethod);
    visitA("background smoothing =  ", selfA.backgroundSmoothing);
    visitA("blend ratio =           ", selfA.blendRatio);
    visitA("mirror texture =        ", selfA.mirrorTexture);
  }

  // A vtp_Mesh or vtp_Model into a grey or RGB image, which gets that size.
  // Raises for anything else.
  void render(const ebs_Object& objectA, ebs_Object& imageA, int32 widthA,
              int32 heightA) const;

  ebs_RGBByte backgroundColor{128, 128, 128};
  ebs_RGBByte fallbackColor{96, 96, 96};  // Of triangles seen from behind.
  ebs_RGBByte lightColor{255, 255, 255};
  ets_Float3DVec lightVec{1, 1, 3};  // Towards the light.
  float ambientIntensity = 0.2f;     // Nothing is darker.
  bool showTexture = true;
  bool renderInside = false;  // Light triangles seen from behind, too.
  // Also take skin that the photo shows from behind. Otherwise these pixels are
  // lit, and then fade from one neighbour in their row to the other.
  bool renderReversed = false;
  bool interpolateReversed = true;
  int32 textureRenderMethod = vtp_TEXTURE_PLAIN;
  // Fade from the edges of the face to the background.
  bool backgroundSmoothing = false;
  float blendRatio = 1;        // How much the other side counts.
  bool mirrorTexture = false;  // Exchange the sides of the skin.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_RENDERER_H_
