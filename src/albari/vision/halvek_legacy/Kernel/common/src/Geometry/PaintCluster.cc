#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/BallCluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kMarkSize = 2;

// Calls draw( pen, x, y, i ) for every point, with the pixel that it is in.
template <typename Cluster, typename Draw>
void paintPoints(const Cluster& clusterA, const egr_Graphics& graphicsA,
                 int32 dxA, int32 dyA, const Draw& draw) {
  egr_GraphicsPtr pen(graphicsA);
  pen->setColor(0, 255, 0);
  for (int32 i = 0; i < clusterA.size(); ++i) {
    draw(*pen, ebs_toInt32(std::floor(clusterA[i].x + 0.5) + dxA),
         ebs_toInt32(std::floor(clusterA[i].y + 0.5) + dyA), i);
  }
}

}  // namespace

template <typename Self, typename Base>
void ege_TmplCluster<Self, Base>::paint(const egr_Graphics& graphicsA,
                                        int32 dxA, int32 dyA) const {
  paintPoints(*this, graphicsA, dxA, dyA,
              [](const egr_Graphics& pen, int32 x, int32 y, int32) {
                pen.drawPoint(x, y, kMarkSize);
              });
}

template void ege_TmplCluster<ege_Cluster2D, ege_Object2D>::paint(
    const egr_Graphics&, int32, int32) const;
template void ege_TmplCluster<ege_Cluster3D, ege_Object3D>::paint(
    const egr_Graphics&, int32, int32) const;

void ege_BallCluster2D::paint(const egr_Graphics& graphicsA, int32 dxA,
                              int32 dyA) const {
  paintPoints(*this, graphicsA, dxA, dyA,
              [this](const egr_Graphics& pen, int32 x, int32 y, int32 i) {
                pen.drawCircle(x, y, ebs_toInt32(radii[i]));
              });
}

FACE_NAMESPACE_END
