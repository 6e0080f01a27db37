#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kLength = 5;

void append(ets_FloatVec& listA, std::initializer_list<float> numbersA) {
  for (const float number : numbersA) listA.append(number);
}

}  // namespace

// Calls the function with each detection's index, position and precision.
template <typename Function>
void vtp_Detection::forEach(const Function& functionA) const {
  for (int32 i = 0; i < detArr.size(); ++i) {
    const ets_FloatVec& list = detArr[i];
    for (const float* d = list.begin(); d != list.end(); d += kLength) {
      functionA(i, d[0], d[1], d[2], d[3], d[4]);
    }
  }
}

esm_InStream& vtp_Detection::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  bool isWhole = detArr.size() == idArr.size();
  for (const ets_FloatVec& list : detArr) {
    isWhole = isWhole && list.size() % kLength == 0;
  }
  if (!isWhole) {
    ids(ebs_IntArr());
    inA.raiseParseError("lists of detections do not fit the ids");
  }
  return inA;
}

void vtp_Detection::ids(const ebs_IntArr& idsA) {
  idArr = idsA;
  detArr.size(idsA.size(), false);
  clear();
}

void vtp_Detection::set(const ebs_IntArr& idsA, const egp_SpatialGraph& graphA,
                        float stdDevA) {
  ids(idsA);
  const float precision = stdDevA > 0 ? 1 / (stdDevA * stdDevA) : 0;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const int32 index = idArr.find(graphA.node(i).id);
    if (index == idArr.size()) continue;
    const ets_Float3DVec& position = graphA.position(i);
    add(index, position.x, position.y, precision, 0, precision);
  }
}

void vtp_Detection::clear() {
  for (ets_FloatVec& list : detArr) list.clear();
  detections = 0;
  positions = 0;
}

void vtp_Detection::remove(int32 idA) {
  const int32 index = idArr.find(idA);
  if (index == idArr.size() || detArr[index].size() == 0) return;
  detections -= detArr[index].size() / kLength;
  positions -= 1;
  detArr[index].clear();
}

void vtp_Detection::add(int32 indexA, float xA, float yA, float pxxA,
                        float pxyA, float pyyA) {
  if (detArr[indexA].size() == 0) ++positions;
  ++detections;
  append(detArr[indexA], {xA, yA, pxxA, pxyA, pyyA});
}

void vtp_Detection::addCovariance(int32 indexA, float xA, float yA, float cxxA,
                                  float cxyA, float cyyA) {
  const float det = cxxA * cyyA - cxyA * cxyA;
  if (det == 0) return;
  add(indexA, xA, yA, cyyA / det, -cxyA / det, cxxA / det);
}

void vtp_Detection::merge(const vtp_Detection& detectionA) {
  for (int32 i = 0; i < idArr.size(); ++i) {
    const int32 index = detectionA.idArr.find(idArr[i]);
    if (index == detectionA.idArr.size()) continue;
    const ets_FloatVec list = detectionA.detArr[index];
    if (list.size() == 0) continue;
    if (detArr[i].size() == 0) ++positions;
    detections += list.size() / kLength;
    detArr[i].append(list);
  }
}

ets_Float2DVec vtp_Detection::center() const {
  ets_Double2DVec sum;
  forEach([&](int32, float xA, float yA, float, float, float) {
    sum += ets_Double2DVec(xA, yA);
  });
  return ets_Float2DVec(sum * (1.0 / std::max(detections, 1)));
}

void vtp_Detection::map(const ets_Float2DAlt& altA) {
  const ets_Float2DMat back = altA.mat.inverted();
  for (ets_FloatVec& list : detArr) {
    for (float* d = list.begin(); d != list.end(); d += kLength) {
      const ets_Float2DVec position = altA.mapVec({d[0], d[1]});
      const ets_Float2DMat precision =
          back.transposed() * ets_Float2DMat(d[2], d[3], d[3], d[4]) * back;
      d[0] = position.x;
      d[1] = position.y;
      d[2] = precision.m[0][0];
      d[3] = precision.m[0][1];
      d[4] = precision.m[1][1];
    }
  }
}

void vtp_Detection::mirror(int32 widthA) {
  map({{static_cast<float>(widthA), 0}, {-1, 0, 0, 1}});
}

void vtp_Detection::relabel(const ebs_ObjectISet& mapA) {
  for (int32& id : idArr) {
    if (mapA.contains(id)) id = mapA.toInt32(id);
  }
}

void vtp_Detection::addPrecision(ets_FloatMat& matA) const {
  forEach([&](int32 indexA, float, float, float pxxA, float pxyA, float pyyA) {
    const int32 x = 3 * indexA;
    const int32 y = x + 1;
    matA[x][x] += pxxA;
    matA[x][y] += pxyA;
    matA[y][x] += pxyA;
    matA[y][y] += pyyA;
  });
}

void vtp_Detection::addWeightedPositions(ets_FloatVec& vecA) const {
  forEach([&](int32 indexA, float xA, float yA, float pxxA, float pxyA,
              float pyyA) {
    vecA[3 * indexA] += pxxA * xA + pxyA * yA;
    vecA[3 * indexA + 1] += pxyA * xA + pyyA * yA;
  });
}

void vtp_Detection::addIsotropicWeights(ets_FloatMat& matA) const {
  forEach([&](int32 indexA, float, float, float pxxA, float, float pyyA) {
    matA[indexA][indexA] += 0.5f * (pxxA + pyyA);
  });
}

void vtp_Detection::isotropicPositions(ets_FloatVec& xVecA,
                                       ets_FloatVec& yVecA) const {
  for (ets_FloatVec* const vec : {&xVecA, &yVecA}) {
    vec->size(idArr.size(), false);
    vec->fill(0);
  }
  forEach([&](int32 indexA, float xA, float yA, float pxxA, float, float pyyA) {
    const float weight = 0.5f * (pxxA + pyyA);
    xVecA[indexA] += weight * xA;
    yVecA[indexA] += weight * yA;
  });
}

FACE_NAMESPACE_END
