// Aligns videos on a simulated image processor, with the programs that the
// library brings for it, and on this processor.

#include <cstdint>
#include <memory>
#include <utility>

#include "gtest/gtest.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "korvane/simulator/simulated_program.h"
#include "wireless/android/camera/llv/lib_align/align_ilk.h"
#include "wireless/android/camera/llv/lib_align/cpu_motion_search.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_motion_search.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Runs the same aligner over two implementations of MotionSearch, one on the simulated image
// processor and one on the CPU, and compares their maps entry by entry.
class SimulatedAlignmentTest : public testing::Test {
 protected:
  SimulatedAlignmentTest() {
    ipu_.SetProgramRunner(korvane::MakeProgramRunner({}));
  }

  // Of the second frame. Null if there is none.
  std::unique_ptr<AlignmentMap> Align(const TestClip& clip,
                                      std::unique_ptr<MotionSearch> search) {
    // Has to be read before the search is moved into the aligner.
    const common::Vector2_32i size = search->LevelSize(0);
    const auto align = AlignILK::Create(param_, std::move(search), "");
    if (align == nullptr) return nullptr;
    auto map = std::make_unique<AlignmentMap>(
        align->CreateAlignmentMap(size.x(), size.y()));
    const bool is_aligned = align->CalcAlignmentMap(
        clip.NoisyFrame(1), clip.NoisyFrame(0), map.get());
    // The move is needed because a conditional expression would otherwise try to copy the
    // unique_ptr.
    return is_aligned ? std::move(map) : nullptr;
  }

  korvane::SimulatedIon& ion_ = korvane::SimulatedIon::GetInstance();
  // Declared before driver_, which holds a pointer to it, so that it is built first and destroyed
  // last.
  korvane::SimulatedIpu ipu_{korvane::kTavik};
  korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  // Searches all levels that the image processor can search.
  const AlignParam param_ = *AlignParam::ForDevice(k845ChromaDevice);
};

// The last tiles of each level are not whole.
TEST_F(SimulatedAlignmentTest, FindsWhatTheCpuFinds) {
  constexpr int32_t kWidth = 600, kHeight = 540;
  const TestClip clip(TestClip::kPan, kWidth, kHeight);
  // Both calls share the clip and param_, so a difference can come only from the search.
  const auto expected =
      Align(clip, std::make_unique<CpuMotionSearch>(param_, kWidth, kHeight));
  const auto map =
      Align(clip, std::make_unique<IpuMotionSearch>(kWidth, kHeight));
  // Align returns null if the aligner can't be made or fails; the loops below dereference both
  // maps.
  ASSERT_NE(expected, nullptr);
  ASSERT_NE(map, nullptr);
  for (int32_t row = 0; row < map->rows; ++row) {
    for (int32_t column = 0; column < map->columns; ++column) {
      const AlignmentMapEntry& entry = map->At(column, row);
      const AlignmentMapEntry& other = expected->At(column, row);
      // Compared without tolerance: the two searches must agree exactly, not just closely. The
      // message subtracts the entry's own position, since fx and fy are positions in the other
      // frame rather than displacements.
      EXPECT_TRUE(entry.fx == other.fx && entry.fy == other.fy &&
                  entry.weight == other.weight)
          << "(" << column << ", " << row << ") came from ("
          << entry.fx - entry.x << ", " << entry.fy - entry.y << ") with "
          << entry.weight << ", not (" << other.fx - other.x << ", "
          << other.fy - other.y << ") with " << other.weight;
    }
  }
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
