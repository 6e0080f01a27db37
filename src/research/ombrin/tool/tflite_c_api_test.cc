/*
 * Overwrites a small model piece by piece and takes each damaged copy through loading, creation of
 * an interpreter and allocation. Damage may leave a model usable, so no result is checked after
 * the intact model has loaded: the test passes if the process survives.
 */
#include "research/ombrin/tool/tflite_c_api.h"

#include <algorithm>
#include <vector>

#include "gtest/gtest.h"
#include "research/ombrin/tool/tflite_test_model.h"

namespace research::ombrin {
namespace {

// Goes as far with a model as its users do before it runs.
void Prepare(const std::vector<uint8_t>& bytes) {
  const TfLiteModelPtr model = NewTfLiteModel(bytes.data(), bytes.size());
  if (model == nullptr) return;
  const TfLiteInterpreterOptionsPtr options(TfLiteInterpreterOptionsCreate());
  const TfLiteInterpreterPtr interpreter(
      TfLiteInterpreterCreate(model.get(), options.get()));
  if (interpreter == nullptr) return;
  // The status is dropped, since an error is as good an end as success.
  TryToAllocate(
      [&] { return TfLiteInterpreterAllocateTensors(interpreter.get()); });
}

// Memory that was erased holds zeros or ones.
TEST(NewTfLiteModelTest, DamageDoesNotEndTheProcess) {
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 1, 1, 2});
  const int output = writer.AddTensor("output", {1, 1, 1, 2});
  writer.AddOperator(kTfLiteReLU, {input}, {output});
  const std::vector<uint8_t> whole = writer.Finish({input}, {output});
  ASSERT_NE(NewTfLiteModel(whole.data(), whole.size()), nullptr);
  // Steps of 2 also hit the halves of 4-byte fields. The bound keeps the longer fill inside the
  // copy: of 100 bytes, the last i is 96, which fills 96 to 99.
  for (size_t i = 0; i + 4 <= whole.size(); i += 2) {
    for (const uint8_t erased : {0x00, 0xff}) {
      for (const size_t count : {2, 4}) {
        std::vector<uint8_t> damaged = whole;
        std::fill_n(damaged.begin() + i, count, erased);
        Prepare(damaged);
      }
    }
  }
}

}  // namespace
}  // namespace research::ombrin
