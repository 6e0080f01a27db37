#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_PERSONS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_PERSONS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Persons to recognise. Each has bright and dark spots of his own, and a small
// dark one at each landmark. His pictures differ in size, roll, place, light
// and noise:
//
//   const TestPicture first = drawTestPerson(7, 0);
//   const TestPicture second = drawTestPerson(7, 1);
//
// The same numbers always give the same picture.
struct TestPicture {
  eim_ByteImage image;     // 160 x 160 pixels.
  egp_SpatialGraph graph;  // Up to a pixel wrong.
};

TestPicture drawTestPerson(uint32 personA, uint32 pictureA);

// Where everybody has his landmarks: eyes 0 and 1, 60 pixels apart, nose 2 and
// the corners 3 and 4 of the mouth, about the origin.
egp_SpatialGraph testPersonLandmarks();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_PERSONS_H_
