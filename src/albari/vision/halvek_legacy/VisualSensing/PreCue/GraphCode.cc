/*
 * Packs a graph without edges into bytes and unpacks it again. Both directions run through
 * forValues, which fixes the order of the values, while Writer and Reader turn each one into a
 * 32-bit integer or back. The plain bytes are then run-length coded. A change to the order, a unit
 * or a count has to reach both sides, or stored graphs become unreadable.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/GraphCode.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/ByteForm.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/RunLength.h"

FACE_NAMESPACE_BEGIN

namespace {

// Values are stored as whole multiples of these units: a matrix element of 0.5 as 32768, a
// coordinate of 1.5 as 384.
constexpr float kMatUnit = 1.f / 65536;
constexpr float kPositionUnit = 1.f / 256;

// The plain form: the number of nodes, then the first byte of every value, the
// second one of every value and so on, so that equal bytes lie side by side.
constexpr int32 kCountSize = 4;
constexpr int32 kMatSize = 9;
constexpr int32 kValuesOfNode = 5;

// In 64 bits, because the decoder calls it with a node count taken from the data. Two nodes give 9
// + 5 * 2 = 19 values.
int64 valueCount(int64 nodeCountA) {
  return kMatSize + kValuesOfNode * nodeCountA;
}

// Visits the values of a graph in their order.
template <typename Graph, typename Visitor>
void forValues(Graph& graphA, Visitor visitorA) {
  for (auto& row : graphA.principalMat.m) {
    for (auto& element : row) visitorA.matElement(element);
  }
  const int32 count = graphA.nodeCount();
  // One loop per coordinate puts like values next to each other, which favours long runs.
  for (int32 i = 0; i < count; ++i) visitorA.coordinate(graphA.position(i).x);
  for (int32 i = 0; i < count; ++i) visitorA.coordinate(graphA.position(i).y);
  for (int32 i = 0; i < count; ++i) visitorA.coordinate(graphA.position(i).z);
  for (int32 i = 0; i < count; ++i) visitorA.id(graphA.node(i).id);
  for (int32 i = 0; i < count; ++i) visitorA.groups(graphA.node(i).groups);
}

struct Writer {
  void matElement(float elementA) {
    put(ebs_roundToInt32(elementA / kMatUnit));
  }
  void coordinate(float coordinateA) {
    put(ebs_toInt32(coordinateA / kPositionUnit));
  }
  void id(int32 idA) { put(idA); }
  void groups(ebs_BitField groupsA) {
    // The top bit is not stored. The reader sets it in every node, so it does not survive if it
    // was clear.
    put(static_cast<int32>(groupsA.bits & 0x7fffffff));
  }
  // Moves on by one byte per value, while the four bytes of a value lie stride apart, stride being
  // the number of values.
  void put(int32 valueA) { vpi_putOffset(valueA, next++, stride); }

  uint8* next;
  const size_t stride;
};

struct Reader {
  void matElement(float& elementA) {
    elementA = static_cast<float>(get()) * kMatUnit;
  }
  void coordinate(float& coordinateA) {
    coordinateA = static_cast<float>(get()) * kPositionUnit;
  }
  void id(int32& idA) { idA = get(); }
  void groups(ebs_BitField& groupsA) {
    groupsA = ebs_BitField(static_cast<uint32>(get()) | 0x80000000);
  }
  int32 get() { return vpi_getOffset(next++, stride); }

  const uint8* next;
  const size_t stride;
};

}  // namespace

ebs_ByteArr vpt_graphEncode(const egp_SpatialGraph& graphA) {
  if (graphA.edgeCount() > 0) {
    throw ert_Error(
        "void vpt_graphEncode( const egp_SpatialGraph& graphA, ebs_ByteArr& "
        "outA ):\ngraph has edges; encoding of edges not implementd");
  }
  const int64 count = valueCount(graphA.nodeCount());
  ebs_ByteArr plain;
  plain.size(static_cast<int32>(kCountSize + 4 * count), false);
  vpi_putOffset(graphA.nodeCount(), plain.data);
  forValues(graphA,
            Writer{plain.data + kCountSize, static_cast<size_t>(count)});
  return vpi_rlEncode(plain);
}

egp_SpatialGraph vpt_graphDecode(const ebs_ByteArr& dataA) {
  const ebs_ByteArr plain = vpi_rlDecode(dataA);
  // Data too short to hold a count gets -1, which the check below refuses.
  const int64 nodeCount =
      plain.size() >= kCountSize ? vpi_getOffset(plain.data) : -1;
  const int64 count = valueCount(nodeCount);
  // The size must match exactly before the graph is made, so a false count can neither claim
  // memory nor lead the reader past the end. Two nodes need 4 + 4 * 19 = 80 bytes.
  if (nodeCount < 0 || plain.size() != kCountSize + 4 * count) {
    throw ert_Error(
        "ebs_ByteArr vpt_graphDecode( const egp_SpatialGraph& graphA ):\n"
        "size mismatch");
  }
  egp_SpatialGraph graph;
  // Has to come before forValues, which takes the number of nodes from the graph.
  graph.init(static_cast<int32>(nodeCount));
  forValues(graph, Reader{plain.data + kCountSize, static_cast<size_t>(count)});
  return graph;
}

FACE_NAMESPACE_END
