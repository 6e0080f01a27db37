#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/MasterGraph.h"

FACE_NAMESPACE_BEGIN

namespace {

// Faces are symmetric about this.
constexpr float kMiddle = -0.00067f;

struct Pair {
  int32 leftId, rightId;
  float distance, y, z;  // The distance from the middle.
};
constexpr Pair kPairs[] = {
    {0, 1, 1, -0.970429f, -0.198377f},  // Eyes.
    {3, 4, 0.78f, 1.22f, -0.42f},       // Corners of the mouth.
    {9, 10, 0.52f, 0.5f, -0.55f},       // Wings of the nose.
    {11, 12, 1.55f, 0.1f, 0.15f},       // Cheekbones.
    {43, 44, 0.42f, -0.35f, -0.42f},    // Sides of the nose.
    {200, 201, 1.6f, -1.45f, 0},        // Outer ends of the brows.
    {202, 203, 0.45f, -1.55f, -0.48f},  // Inner ends.
    {220, 221, 1.45f, -0.93f, -0.03f},  // Outer corners of the eyes.
    {222, 223, 0.53f, -0.9f, -0.2f},    // Inner corners.
    {224, 225, 1, -1.13f, -0.24f},      // Upper lids.
    {226, 227, 1, -0.8f, -0.22f},       // Lower lids.
    {230, 231, 1.05f, -1.72f, -0.35f},  // Tops of the brows.
    {234, 235, 2.05f, -1.3f, 1},        // Temples.
    {240, 241, 2.3f, -0.3f, 2},         // Ears.
    {242, 243, 1.9f, 1.3f, 1.6f},       // Angles of the jaw.
    {244, 245, 1.45f, 2, 0.7f},         // Jaw.
    {246, 247, 0.7f, 2.5f, -0.1f},      // Sides of the chin.
    {300, 301, 0.2f, 1.02f, -0.72f},    // Upper lip.
    {302, 303, 0.5f, 1.1f, -0.58f},
    {304, 305, 0.45f, 1.42f, -0.6f},  // Lower lip.
    {306, 307, 0.2f, 1.52f, -0.68f},
    {8001, 8005, 1.6f, -2.3f, 0.35f},  // Forehead.
    {8002, 8004, 0.85f, -2.5f, -0.25f},
    {8011, 8015, 1.95f, 0.35f, 0.9f},  // Cheeks.
    {8012, 8014, 1, 0.3f, -0.2f},
    {8021, 8025, 1.6f, 1.2f, 0.75f},  // Beside the mouth.
    {8022, 8024, 1.1f, 1.5f, 0},
};

struct Single {
  int32 id;
  float y, z;
};
constexpr Single kSingles[] = {
    {2, 0.42f, -1.05f},    // Tip of the nose.
    {5, 0.78f, -0.72f},    // Below the nose.
    {6, 2.45f, -0.45f},    // Chin.
    {13, -1.5f, -0.62f},   // Between the brows.
    {45, -0.5f, -0.78f},   // Bridge of the nose.
    {210, -2.6f, -0.45f},  // Forehead.
    {312, 1.06f, -0.74f},  // Middle of the lips, from above.
    {313, 1.2f, -0.72f},   {314, 1.24f, -0.7f},
    {315, 1.55f, -0.7f},   {316, 1.8f, -0.52f},  // Below the lips.
    {8003, -2.1f, -0.55f},                       // Forehead, nose and chin.
    {8013, 0, -0.95f},     {8023, 2.1f, -0.5f},
};

}  // namespace

egp_SpatialGraph vqc_masterGraph() {
  egp_SpatialGraph graph;
  for (const Pair& pair : kPairs) {
    graph.addNode(pair.leftId, {kMiddle - pair.distance, pair.y, pair.z});
    graph.addNode(pair.rightId, {kMiddle + pair.distance, pair.y, pair.z});
  }
  for (const Single& single : kSingles) {
    graph.addNode(single.id, {kMiddle, single.y, single.z});
  }
  return graph;
}

FACE_NAMESPACE_END
