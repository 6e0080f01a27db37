/*
 * Draws a spatial graph as lines for edges and points for nodes, coloured by group. Both paint()
 * methods hand paintGraph() a function that turns a position into a pixel: one shifts it, the
 * other also stretches the bounding box to a given size. paintAxes() draws the principal axes
 * separately. Pixels are rounded in toPixel() throughout.
 */
#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"

FACE_NAMESPACE_BEGIN

namespace {

// The first match wins, so a node in groups 1 and 2 is red, not yellow. A node with just the bit
// that setGroups() adds is green.
void setGroupColor(egr_Graphics& penA, const egp_RawNode& nodeA) {
  const auto isIn = [&](uint32 groups) {
    return nodeA.isIn(ebs_BitField(groups));
  };
  if (isIn(1)) {
    penA.setColor(255, 0, 0);
  } else if (isIn(2)) {
    penA.setColor(255, 255, 0);
  } else if (isIn(0x40000000)) {
    penA.setColor(255, 0, 255);
  } else {
    penA.setColor(0, 255, 0);
  }
}

// placeOf( position ) tells where a node is drawn.
template <typename PlaceOf>
void paintGraph(const egp_SpatialGraph& graphA, const egr_Graphics& graphicsA,
                int32 markSizeA, const PlaceOf& placeOf) {
  egr_GraphicsPtr pen(graphicsA);
  pen->setColor(0, 64, 192);
  // Edges come first so that the points lie on top of the lines.
  for (int32 i = 0; i < graphA.edgeCount(); ++i) {
    const ets_Int2DVec from = placeOf(graphA.position(graphA.edge(i).index1));
    const ets_Int2DVec to = placeOf(graphA.position(graphA.edge(i).index2));
    pen->drawLine(from.x, from.y, to.x, to.y);
  }
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const ets_Int2DVec at = placeOf(graphA.position(i));
    setGroupColor(*pen, graphA.node(i));
    pen->drawPoint(at.x, at.y, markSizeA);
  }
}

// What lies beyond all pixels stays on its side.
int32 toPixel(double valueA, int32 offsetA) {
  // Rounds to the nearest pixel, halves upwards: 2.5 gives 3 and -2.5 gives -2. The offset is
  // added as a double, so the sum cannot overflow before it is converted.
  return ebs_toInt32(std::floor(valueA + 0.5) + offsetA);
}

}  // namespace

void egp_SpatialGraph::paint(const egr_Graphics& graphicsA, int32 xA,
                             int32 yA) const {
  // An empty graph would make the next line divide by zero.
  if (nodeCount() == 0) return;
  // The side of the square that a node has to itself. An area of 6400 for 16 nodes gives 400, so a
  // spacing of 20; a quarter of it is 5, which is cut to a mark of 2.
  const float spacing = std::sqrt(boundingBox().area() / nodeCount());
  const int32 markSize = std::clamp(ebs_toInt32(spacing / 4), 1, 2);
  paintGraph(*this, graphicsA, markSize, [&](const ets_Float3DVec& position) {
    return ets_Int2DVec(toPixel(position.x, xA), toPixel(position.y, yA));
  });
}

void egp_SpatialGraph::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                             int32 widthA, int32 heightA) const {
  const ets_IntRect box(boundingBox());
  // A width or height of 1 would make a divisor below zero.
  if (box.width() < 2 || box.height() < 2) {
    throw ert_Error(
        "egp_SpatialGraph::paint( const egr_Graphics&, int32, int32, int32, "
        "bool ): width (%d) or height (%d) of bounding box illegal, unable to "
        "expand",
        box.width(), box.height());
  }
  // Sizes count pixels, so there is one step fewer than pixels. A box 11 wide drawn 101 wide gives
  // 100 / 10 = 10: its left edge falls on xA and a node 10 further right on xA + 100, the last
  // pixel.
  const double scaleX = (widthA - 1.0) / (box.width() - 1.0);
  const double scaleY = (heightA - 1.0) / (box.height() - 1.0);
  paintGraph(*this, graphicsA, widthA < 65 ? 1 : 2,
             [&](const ets_Float3DVec& position) {
               return ets_Int2DVec(
                   toPixel(scaleX * (position.x - box.vecMin.x), xA),
                   toPixel(scaleY * (position.y - box.vecMin.y), yA));
             });
}

void egp_SpatialGraph::paintAxes(int32 xA, int32 yA,
                                 const egr_Graphics& graphicsA) const {
  constexpr float kLength = 32;
  constexpr int32 kColors[3][3] = {{255, 0, 0}, {0, 255, 0}, {0, 255, 255}};
  const ets_Float3DVec from = center();
  egr_GraphicsPtr pen(graphicsA);
  for (int32 i = 0; i < 3; ++i) {
    // The columns of the matrix are the axes. Just x and y are drawn, so an axis that points along
    // z shrinks to a dot.
    const ets_Float3DVec to = from + principalMat.column(i) * kLength;
    pen->setColor(kColors[i][0], kColors[i][1], kColors[i][2]);
    pen->drawLine(toPixel(from.x, xA), toPixel(from.y, yA), toPixel(to.x, xA),
                  toPixel(to.y, yA));
  }
}

FACE_NAMESPACE_END
