/*
 * Runs the kernel's face library behind the SDK's interfaces, with test modules, small networks
 * that see bright squares, and FIRST_MODEL. The fixture registers the library and sets up the SDK.
 * A typical test loads a module from a string, puts an image into a carrier, calls Process, and
 * lets NextResult write what was found into that same carrier. Where a test needs Execute, or a
 * separate carrier for each result, it calls ReadModule, In and Out directly.
 */
#include "albari/vision/face/sdk/internal/kernel_face_library.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "albari/vision/face/sdk/internal/module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/BckSupCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_creators.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetectorModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TileTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace albari_vision_face_sdk {
namespace {

class KernelFaceLibraryTest : public testing::Test {
 protected:
  KernelFaceLibraryTest() {
    // Loading has registered the library already. Doing it again only stores the pointer once
    // more, and makes sure that InitSdk meets this library and no other.
    RegisterFaceLibrary(GetKernelFaceLibrary());
    InitSdk();
    esa_initLib();
  }

  // Serves as the content of a module file: in the kernel's text format the class name alone is
  // enough.
  const std::string kModule = "esa_TestModule";
};

TEST_F(KernelFaceLibraryTest, RunsModulesOnImages) {
  Module module;
  ASSERT_TRUE(module.Load(kModule.data(), kModule.size()));
  // This module does not take a roll. The refusal must not keep it from working below.
  EXPECT_FALSE(module.SetRoll(30));

  const auto carrier = GetFaceLibrary()->NewCarrier();
  const std::vector<uint8_t> pixels(6 * 4 * 3, 100);
  // A row has 6 pixels of 3 bytes, so 18 bytes without a gap.
  carrier->PutImage(pixels.data(), 6, 4, /*channels=*/3, /*stride=*/18);
  EXPECT_EQ(carrier->GetImageSize()->width, 6);
  ASSERT_TRUE(module.Process(*carrier));
  EXPECT_TRUE(module.NextResult(carrier.get()));
  EXPECT_EQ(carrier->GetConfidence(), 1);
  EXPECT_EQ(carrier->GetTrackId(), -1);
}

// Sees squares in place of faces.
vde_DetectorModule SquareDetector() {
  vin_TileMergeScanTracer scan_tracer = squareTracer();
  // The nodes lie 12 pixels left and right of the middle, on the edges of a square of 24. A square
  // that begins at x = 84 has its middle at 96, which puts node 0 at 84 and node 1 at 108.
  egp_SpatialGraph model;
  model.addNode(0, {-12, 0, 0});
  model.addNode(1, {12, 0, 0});
  scan_tracer.refGraphRef.set(model);
  vlf_Specs specs;
  // Nodes 0 and 1 are 24 apart, as in the model above. Change both together.
  specs.refDistance = {0, 1, 24};
  scan_tracer.specsRef.set(specs);
  vin_TileMergeScanInt8Tracer local_tracer;
  // The local tracer runs the same two networks as the scan, converted to 8-bit integers.
  local_tracer.tileNet.set(
      *scan_tracer.tileNet.object<vin_Net>().convertToInt8().object());
  local_tracer.mergeNet.set(
      *scan_tracer.mergeNet.object<vin_Net>().convertToInt8().object());
  local_tracer.actIndex = 0;
  local_tracer.optimizedTiling = false;

  vlf_TiledDetector detector;
  detector.scanTracer.set(scan_tracer);
  detector.localTracer.set(local_tracer);
  detector.tileSize = {24, 24};
  detector.patchWidth = detector.patchHeight = 48;
  // The range begins and ends at 24, the distance between the nodes, because PutSquare draws no
  // other size.
  detector.setScaleRange(24, 24);
  vde_DetectorModule module;
  module.detector.set(detector);
  return module;
}

constexpr int kWidth = 240;
constexpr int kHeight = 192;

// A bright square of 24 x 24 pixels on a dark ground.
void PutSquare(int left, int top, DataCarrier* carrier) {
  std::vector<uint8_t> pixels(kWidth * kHeight, 28);
  // The square must lie within the picture, as nothing checks it: left is at most 216 and top at
  // most 168.
  for (int y = top; y < top + 24; ++y) {
    std::fill_n(&pixels[kWidth * y + left], 24, uint8_t{228});
  }
  carrier->PutImage(pixels.data(), kWidth, kHeight, /*channels=*/1,
                    /*stride=*/kWidth);
}

TEST_F(KernelFaceLibraryTest, DetectsWhatTheNetworksOfAFileSee) {
  const std::string file = written(SquareDetector());
  Module module;
  ASSERT_TRUE(module.Load(file.data(), file.size()));
  const auto carrier = GetFaceLibrary()->NewCarrier();
  PutSquare(84, 60, carrier.get());
  ASSERT_TRUE(module.Process(*carrier));
  ASSERT_TRUE(module.NextResult(carrier.get()));
  // Node 1 is on the right edge, at 84 + 24 = 108, and halfway down, at 60 + 12 = 72.
  const auto graph = carrier->GetLandmark(1);
  ASSERT_TRUE(graph.has_value());
  EXPECT_THAT(*graph, testing::ElementsAre(testing::FloatNear(108, 0.01f),
                                           testing::FloatNear(72, 0.01f), 0));

  // Another image has nothing of that.
  EXPECT_TRUE(carrier->GetBoundingBox().has_value());
  // The same square again, so it is PutImage that removes the results and not a difference between
  // the pictures.
  PutSquare(84, 60, carrier.get());
  EXPECT_FALSE(carrier->GetBoundingBox().has_value());
  EXPECT_FALSE(carrier->GetLandmark(1).has_value());
}

TEST_F(KernelFaceLibraryTest, FindsADrawnFaceWithTheFirstModel) {
  Module module;
  ASSERT_TRUE(module.Load(FIRST_MODEL));
  const auto carrier = GetFaceLibrary()->NewCarrier();
  std::vector<uint8_t> pixels(kWidth * kHeight, 120);
  const auto put_image = [&] {
    carrier->PutImage(pixels.data(), kWidth, kHeight, /*channels=*/1,
                      /*stride=*/kWidth);
  };
  put_image();
  // An even grey picture comes first, in which the model must not see a face.
  ASSERT_TRUE(module.Process(*carrier));
  EXPECT_FALSE(module.NextResult(carrier.get()));

  // Right and bottom are exclusive. Later rectangles cover earlier ones, so the face has to be
  // drawn before its parts.
  const auto draw = [&](int left, int top, int right, int bottom, int grey) {
    for (int y = top; y < bottom; ++y) {
      std::fill_n(&pixels[kWidth * y + left], right - left,
                  static_cast<uint8_t>(grey));
    }
  };
  draw(80, 60, 128, 108, 200);  // The face,
  draw(80, 60, 128, 69, 40);    // its hair,
  draw(89, 78, 98, 84, 50);     // eyes,
  draw(110, 78, 119, 84, 50);
  draw(95, 96, 113, 99, 90);  // and mouth.
  // The carrier has a copy of the pixels, so what was drawn reaches it only through another
  // PutImage.
  put_image();
  ASSERT_TRUE(module.Process(*carrier));
  ASSERT_TRUE(module.NextResult(carrier.get()));
  // The middles of the drawn eyes: (89 + 98) / 2 = 93.5 and (110 + 119) / 2 = 114.5, both at a
  // height of (78 + 84) / 2 = 81.
  for (const auto& [eye, x] : {std::pair(0, 93.5), {1, 114.5}}) {
    const auto found = carrier->GetLandmark(eye);
    ASSERT_TRUE(found.has_value());
    EXPECT_NEAR((*found)[0], x, 3);
    EXPECT_NEAR((*found)[1], 81, 3);
  }
  // One face was drawn, so a second result would be a false or repeated one.
  EXPECT_FALSE(module.NextResult(carrier.get()));
}

// Its first module leaves alone what was done before.
TEST_F(KernelFaceLibraryTest, LooksAtEachImageOfACarrier) {
  // The suppressor writes to epi_TEMP_IMAGE, and the copier brings that back as the main image for
  // the detector. If the temporary image of an earlier round survived PutImage, the detector would
  // see the old square.
  epi_BckSupCnv suppressor;
  suppressor.actionType = epi_WAIVE;
  suppressor.imageSectionType = epi_WHOLE_IMAGE;
  suppressor.outImageId = epi_TEMP_IMAGE;
  epi_CopyCnv copier;
  readFrom(
      "epi_CopyCnv epi_CopyCnv version = 2.00\n"
      "copy epi_TEMP_IMAGE to epi_MAIN_BYTE_IMAGE\nend_of_list",
      copier);
  // The order counts: the detector must come after the copier to see the image that went through
  // both.
  epi_ModuleList list;
  list.append(suppressor);
  list.append(copier);
  list.append(SquareDetector());
  const std::string file = written(list);
  Module module;
  ASSERT_TRUE(module.Load(file.data(), file.size()));
  const auto carrier = GetFaceLibrary()->NewCarrier();
  // The places are at least 48 pixels apart, far more than the tolerance of 1, so a square left
  // over from the round before cannot pass. Node 0 is on the left edge.
  for (const int left : {84, 36, 132}) {
    PutSquare(left, 60, carrier.get());
    ASSERT_TRUE(module.Process(*carrier));
    ASSERT_TRUE(module.NextResult(carrier.get()));
    EXPECT_NEAR((*carrier->GetLandmark(0))[0], left, 1);
  }
}

// Also by modules that work in the carrier that they get.
TEST_F(KernelFaceLibraryTest, KeepsResultsWhileTheirImageGoesOn) {
  const auto module =
      GetFaceLibrary()->ReadModule(kModule.data(), kModule.size());
  const float gain = 0.7f;
  // Execute takes an untyped pointer, and for this command it has to point to a float. The module
  // gives the gain back as its confidence, which is checked at the end.
  module->Execute("set gain", &gain);
  const std::vector<uint8_t> pixels(6 * 6, 100);
  const auto input = GetFaceLibrary()->NewCarrier();
  input->PutImage(pixels.data(), 6, 4, /*channels=*/1, /*stride=*/6);
  std::vector<std::unique_ptr<DataCarrier>> faces;
  for (const float x : {1, 2, 3}) {
    // Clearing removes the last round's findings, so the module gets just one point, with x = 1, 2
    // or 3.
    input->SetLandmark(0, {x, 0, 0}, /*clear=*/true);
    module->In(*input);
    // The results stay side by side while the input changes. If Out left entries shared, later
    // rounds could alter the earlier faces.
    faces.push_back(GetFaceLibrary()->NewCarrier());
    ASSERT_TRUE(module->Out(faces.back().get()));
  }
  // Swaps width and height, so that a result which still shared the input's image would report a
  // width of 4 instead of 6.
  input->PutImage(pixels.data(), 4, 6, /*channels=*/1, /*stride=*/4);
  for (int i = 0; i < 3; ++i) {
    const auto landmark = faces[i]->GetLandmark(0);
    ASSERT_TRUE(landmark.has_value());
    EXPECT_EQ((*landmark)[0], i + 1);
    EXPECT_EQ(faces[i]->GetImageSize()->width, 6);
    EXPECT_EQ(faces[i]->GetConfidence(), gain);
  }
}

TEST_F(KernelFaceLibraryTest, HasNoConfidenceInOtherObjects) {
  // Puts an image where the confidence belongs and removes the image info. GetConfidence then
  // finds neither a float nor the info, and has to answer 0.
  const std::string text =
      "epi_CopyCnv epi_CopyCnv version = 2.00\n"
      "copy epi_MAIN_BYTE_IMAGE epi_CONFIDENCE\n"
      "remove epi_MAIN_IMAGE_INFO\n"
      "end_of_list";
  Module module;
  ASSERT_TRUE(module.Load(text.data(), text.size()));
  const auto carrier = GetFaceLibrary()->NewCarrier();
  const std::vector<uint8_t> pixels(6 * 4, 100);
  carrier->PutImage(pixels.data(), 6, 4, /*channels=*/1, /*stride=*/6);
  ASSERT_TRUE(module.Process(*carrier));
  // Whether this counts as a result does not matter here, as the carrier is filled either way.
  module.NextResult(carrier.get());
  EXPECT_EQ(carrier->GetConfidence(), 0);
}

TEST_F(KernelFaceLibraryTest, MeasuresTheTemplateThatStandsForAnImage) {
  vfx_initLib();
  vcv_ConverterModule converter;
  converter.cueCreator.set(vfx_TestCueCreator());
  converter.preCueCreator.set(vfx_TestPreCueCreator());
  const auto carrier = GetFaceLibrary()->NewCarrier();
  // Uses one carrier for input and output, so each run goes on from what the last one left.
  // Without a mode the module runs as it was read.
  const auto run = [&](const std::string& file, const char* mode) {
    const auto module = GetFaceLibrary()->ReadModule(file.data(), file.size());
    if (mode != nullptr) module->Execute("set pretemplate mode", mode);
    module->In(*carrier);
    module->Out(carrier.get());
  };
  // DataCarrier cannot remove single entries, so a small copy module, written as text, does it.
  const auto remove = [&](const std::string& entry) {
    run("epi_CopyCnv epi_CopyCnv version = 2.00\nremove " + entry +
            "\nend_of_list",
        nullptr);
  };
  const std::vector<uint8_t> pixels(6 * 4, 100);
  carrier->PutImage(pixels.data(), 6, 4, /*channels=*/1, /*stride=*/6);
  carrier->SetLandmark(0, {1, 2, 0}, /*clear=*/true);
  run(written(converter), "OUT");
  // With the image gone, 6 x 4 can only come from the template that the converter left. Once that
  // is removed too, there must be no size.
  remove("epi_MAIN_BYTE_IMAGE");
  const auto size = carrier->GetImageSize();
  ASSERT_TRUE(size.has_value());
  EXPECT_EQ(size->width, 6);
  EXPECT_EQ(size->height, 4);
  remove("epi_PRE_CUE");
  EXPECT_FALSE(carrier->GetImageSize().has_value());
}

TEST_F(KernelFaceLibraryTest, TakesAndFindsLandmarks) {
  const auto carrier = GetFaceLibrary()->NewCarrier();
  // A new carrier has neither a pose entry nor a graph to derive one from.
  EXPECT_FALSE(carrier->GetPose().has_value());
  carrier->SetLandmark(7, {1, 2, 0}, /*clear=*/true);
  carrier->SetLandmark(8, {3, 4, 0}, /*clear=*/false);
  // Setting 7 again must move it and leave 8 where it was.
  carrier->SetLandmark(7, {5, 6, 0}, /*clear=*/false);
  EXPECT_THAT(*carrier->GetLandmark(7), testing::ElementsAre(5, 6, 0));
  EXPECT_THAT(*carrier->GetLandmark(8), testing::ElementsAre(3, 4, 0));
  EXPECT_THAT(*carrier->GetPose(), testing::ElementsAre(0, 0, 0));
  // With clear, the graph starts anew and holds nothing but 9.
  carrier->SetLandmark(9, {0, 0, 0}, /*clear=*/true);
  EXPECT_FALSE(carrier->GetLandmark(7).has_value());
}

TEST_F(KernelFaceLibraryTest, LooksAgainAtWhatGetsALandmark) {
  const std::string file = written(esa_TestModule());
  Module module;
  ASSERT_TRUE(module.Load(file.data(), file.size()));
  const auto carrier = GetFaceLibrary()->NewCarrier();
  const std::vector<uint8_t> pixels(6 * 4, 100);
  carrier->PutImage(pixels.data(), 6, 4, /*channels=*/1, /*stride=*/6);
  for (const bool clear : {true, false}) {
    module.Process(*carrier);
    // Runs until there is no result, which leaves the carrier's top flag off. SetLandmark has to
    // turn it on again, with and without clear, or the module would find nothing to do in the next
    // Process.
    while (module.NextResult(carrier.get())) {
    }
    carrier->SetLandmark(0, {1, 2, 0}, clear);
    module.Process(*carrier);
    EXPECT_TRUE(module.NextResult(carrier.get())) << clear;
  }
}

TEST_F(KernelFaceLibraryTest, RefusesWhatIsNoModule) {
  Module module;
  // Readable as an object, but not a module, so KernelModule throws and Load has to turn that into
  // false.
  const std::string number = "ebs_IntObj 3";
  EXPECT_FALSE(module.Load(number.data(), number.size()));
  // Here ReadModuleFile gives null instead of throwing, and Load must fail just the same.
  EXPECT_FALSE(module.Load("absent.emd"));
}

}  // namespace
}  // namespace albari_vision_face_sdk
