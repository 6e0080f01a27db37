#include "albari/vision/face/sdk/internal/kernel_face_library.h"

#include <string>
#include <vector>

#include "albari/vision/face/sdk/internal/module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_module.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace albari_vision_face_sdk {
namespace {

class KernelFaceLibraryTest : public testing::Test {
 protected:
  KernelFaceLibraryTest() {
    RegisterFaceLibrary(GetKernelFaceLibrary());
    InitSdk();
    esa_initLib();
  }

  const std::string kModule = "esa_TestModule";
};

TEST_F(KernelFaceLibraryTest, RunsModulesOnImages) {
  Module module;
  ASSERT_TRUE(module.Load(kModule.data(), kModule.size()));
  EXPECT_FALSE(module.SetRoll(30));

  const auto carrier = GetFaceLibrary()->NewCarrier();
  const std::vector<uint8_t> pixels(6 * 4 * 3, 100);
  carrier->PutImage(pixels.data(), 6, 4, /*channels=*/3, /*stride=*/18);
  EXPECT_EQ(carrier->GetImageSize().width, 6);
  ASSERT_TRUE(module.Process(*carrier));
  EXPECT_TRUE(module.NextResult(carrier.get()));
  EXPECT_EQ(carrier->GetConfidence(), 1);
  EXPECT_EQ(carrier->GetTrackId(), -1);
}

TEST_F(KernelFaceLibraryTest, HasNoConfidenceInOtherObjects) {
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
  module.NextResult(carrier.get());
  EXPECT_EQ(carrier->GetConfidence(), 0);
}

TEST_F(KernelFaceLibraryTest, TakesAndFindsLandmarks) {
  const auto carrier = GetFaceLibrary()->NewCarrier();
  EXPECT_FALSE(carrier->GetPose().has_value());
  carrier->SetLandmark(7, {1, 2, 0}, /*clear=*/true);
  carrier->SetLandmark(8, {3, 4, 0}, /*clear=*/false);
  carrier->SetLandmark(7, {5, 6, 0}, /*clear=*/false);
  EXPECT_THAT(*carrier->GetLandmark(7), testing::ElementsAre(5, 6, 0));
  EXPECT_THAT(*carrier->GetLandmark(8), testing::ElementsAre(3, 4, 0));
  EXPECT_THAT(*carrier->GetPose(), testing::ElementsAre(0, 0, 0));
  carrier->SetLandmark(9, {0, 0, 0}, /*clear=*/true);
  EXPECT_FALSE(carrier->GetLandmark(7).has_value());
}

TEST_F(KernelFaceLibraryTest, RefusesWhatIsNoModule) {
  Module module;
  const std::string number = "ebs_IntObj 3";
  EXPECT_FALSE(module.Load(number.data(), number.size()));
  EXPECT_FALSE(module.Load("absent.emd"));
}

}  // namespace
}  // namespace albari_vision_face_sdk
