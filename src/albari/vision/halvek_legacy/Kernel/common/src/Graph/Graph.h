#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

class egr_Graphics;

// Any graph: nodes, of which pairs are joined by edges.
class egp_Graph : public ebs_Object {
 public:
  FACE_CLASS_ID(egp_Graph)

  ebs_Object& operator=(const ebs_Object& objectA) override;

  // Of the nodes that the graph creates.
  virtual const ebs_ClassId& nodeClassId() const = 0;
  virtual int32 nodeCount() const = 0;
  virtual int32 edgeCount() const = 0;
  // The latest version in which any graph is stored, 1.02.
  virtual int32 version() const { return 102; }

  // Moved by an offset, or scaled into a box. Graphs that cannot be seen raise.
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const;
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                     int32 widthA, int32 heightA) const;
  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const {
    paint(graphicsA, offsetA.x, offsetA.y);
  }
  void paint(const egr_Graphics& graphicsA, const ets_IntRect& boxA) const {
    paint(graphicsA, boxA.vecMin.x, boxA.vecMin.y, boxA.width(), boxA.height());
  }

  // Whatever somebody attaches. Copies share it, and files do not hold it.
  ebs_ObjectPtr attachment;

 protected:
  egp_Graph() = default;
  egp_Graph(const egp_Graph&) = default;
  egp_Graph& operator=(const egp_Graph&) = default;
};

// Shares a graph with other pointers.
class egp_GraphPtr : public ert_TmplPtr<egp_Graph> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;

  // Shares the object, or none. Raises if it is no graph.
  egp_GraphPtr& operator=(const ebs_ObjectPtr& objectPtrA);
  esm_OutStream& write(esm_OutStream& outA) const;
  // A graph of any class, or none.
  esm_InStream& read(esm_InStream& inA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPH_H_
