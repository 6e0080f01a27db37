/*
 * Checks SetLateParameter on a small application with three blobs: a table of shared 16 bit
 * scalars, a list of bytes and a matrix. Set builds a setting and hands it over, and ValuesOf
 * reads a blob's host buffer back, so the tests compare both return codes and stored data. Calls
 * within one test work on the same application, so later expectations may rest on what earlier
 * calls stored.
 */
#include "korvane/host_sw/api/late_parameters.h"

#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/image_description.h"

namespace imx_internal {
namespace {

using common::software::DataType;
using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

class LateParametersTest : public testing::Test {
 protected:
  LateParametersTest() {
    scalars_ = AddBlob(common::software::DATA_TYPE_INT16, {8}, "a.ipu_params");
    // The names take entries 0, 1 and 2 of the eight. The other five have no name and should stay
    // 0.
    int32_t index = 0;
    for (const char* const name : {"size", "count.lo", "count.hi"}) {
      EXPECT_TRUE(scalars_->AddParameter(name, index++).ok());
    }
    list_ = AddBlob(common::software::DATA_TYPE_UINT8, {3});
    EXPECT_TRUE(list_->AddParameter("list", 0).ok());
    matrix_ = AddBlob(common::software::DATA_TYPE_INT16, {2, 2, 1});
    EXPECT_TRUE(matrix_->AddParameter("matrix", 0).ok());
    // Comes after the blobs have their types, extents and parameters, and before any test reads
    // their host buffers.
    EXPECT_TRUE(AllocateDataBlobs(&application_).ok());
  }

  DataBlob* AddBlob(DataType type, std::vector<int32_t> extents,
                    const char* buffer_name = "buffer") {
    auto blob = std::make_unique<DataBlob>("data", buffer_name);
    blob->set_data_type(type);
    EXPECT_TRUE(blob->SetExtents(std::move(extents)).ok());
    EXPECT_TRUE(
        blob->AddIpuLocation({{{common::hardware::STP_NODE, 1},
                               common::hardware::STP_SCALAR_DATA_MEMORY},
                              0})
            .ok());
    return application_.AddDataBlob(std::move(blob));
  }

  // An empty list of extents makes a scalar. The number of dimensions doubles as the index of the
  // next one to fill, so it has to start at 0 in a new setting.
  ImxError Set(const char* name, ImxNumericType type,
               std::initializer_list<int64_t> extents, const void* value) {
    ImxParameterSetting setting;
    setting.name = name;
    setting.type.element_type = type;
    ImxShape& shape = setting.type.shape;
    for (const int64_t extent : extents) {
      shape.dimension[shape.dimensions++].extent = extent;
    }
    setting.value = value;
    return SetLateParameter(setting, {}, &application_);
  }

  // Reads 16 bit words whatever the blob's type is. This also works for the list of bytes, since
  // each of its entries takes a word in the host buffer.
  static std::vector<int16_t> ValuesOf(const DataBlob& blob) {
    const auto* const values =
        reinterpret_cast<const int16_t*>(blob.host_address());
    return {values, values + blob.host_size_in_bytes() / sizeof(int16_t)};
  }

  CompiledApplication application_{korvane::PROGRAM_PISA};
  // The application owns these blobs; the pointers are only for looking at them.
  DataBlob* scalars_;
  DataBlob* list_;
  DataBlob* matrix_;
};

TEST_F(LateParametersTest, ScalarsGoToAllWhoKnowThem) {
  // 65541 is 1 * 65536 + 5, so count.lo becomes 5 and count.hi becomes 1.
  const int32_t count = 65536 + 5, size = -3;
  const int8_t narrow = -1;
  EXPECT_EQ(Set("count", IMX_INT32, {}, &count), IMX_SUCCESS);
  EXPECT_EQ(Set("size", IMX_INT16, {}, &size), IMX_SUCCESS);
  EXPECT_THAT(ValuesOf(*scalars_), ElementsAre(-3, 5, 1, 0, 0, 0, 0, 0));
  EXPECT_EQ(Set("size", IMX_INT8, {}, &narrow), IMX_SUCCESS);
  // The 8 bit -1 arrives as 255: its byte is not extended with the sign.
  EXPECT_EQ(ValuesOf(*scalars_)[0], 255);
  // No blob has this name, which is fine for a scalar.
  EXPECT_EQ(Set("unused", IMX_INT16, {}, &size), IMX_SUCCESS);
  const float real = 1;
  EXPECT_EQ(Set("size", IMX_FLOAT32, {}, &real), IMX_INVALID_ARGUMENT);
  EXPECT_EQ(Set("size", IMX_FLOAT16, {}, &real), IMX_INVALID_ARGUMENT);
  EXPECT_EQ(Set("size", IMX_INT16, {}, nullptr), IMX_INVALID_ARGUMENT);
}

// Each stage may know the same one with another width.
TEST_F(LateParametersTest, ScalarsMayBeWiderOrNarrowerThanPrograms) {
  // The sign has to reach the upper half: -2 is stored as -2 in count.lo and -1 in count.hi.
  const int16_t narrow = -2;
  EXPECT_EQ(Set("count", IMX_INT16, {}, &narrow), IMX_SUCCESS);
  EXPECT_THAT(ValuesOf(*scalars_), ElementsAre(0, -2, -1, 0, 0, 0, 0, 0));
  // 40000 fits 16 bits only without a sign and is stored as -25536. 65536 is the first value that
  // does not fit at all.
  const int32_t wide = 40000, too_wide = 65536;
  EXPECT_EQ(Set("size", IMX_INT32, {}, &wide), IMX_SUCCESS);
  EXPECT_EQ(ValuesOf(*scalars_)[0], static_cast<int16_t>(40000));
  EXPECT_EQ(Set("size", IMX_INT32, {}, &too_wide), IMX_PARAMETER_MISMATCH);
}

// Tables of 16 bits take one as their first entry.
TEST_F(LateParametersTest, ScalarsAreNoTables) {
  const int32_t value = 7;
  // Has to exist before the call whose errors it should catch.
  const base::LogCapture log;
  EXPECT_EQ(Set("list", IMX_UINT8, {}, &value), IMX_PARAMETER_MISMATCH);
  EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr("a table of uint8")));
  EXPECT_EQ(Set("matrix", IMX_INT16, {}, &value), IMX_SUCCESS);
  EXPECT_THAT(ValuesOf(*matrix_), ElementsAre(7, 0, 0, 0));
}

// They would take those of others with them.
TEST_F(LateParametersTest, ScalarsAreNoArrays) {
  // Element type and number of dimensions match the table, so it is the check for shared scalar
  // blobs that must refuse these.
  const int16_t values[] = {7, 8};
  EXPECT_EQ(Set("size", IMX_INT16, {1}, values), IMX_PARAMETER_MISMATCH);
  EXPECT_EQ(Set("count.lo", IMX_INT16, {2}, values), IMX_PARAMETER_MISMATCH);
  EXPECT_THAT(ValuesOf(*scalars_), Each(0));
}

TEST_F(LateParametersTest, ArraysFillTheirTables) {
  // One value more than the list has room for; the 3 at the end is dropped.
  const uint8_t list[] = {200, 1, 2, 3};
  EXPECT_EQ(Set("list", IMX_UINT8, {4}, list), IMX_SUCCESS);
  EXPECT_THAT(ValuesOf(*list_), ElementsAre(200, 1, 2));
  EXPECT_EQ(Set("list", IMX_UINT8, {1}, list), IMX_SUCCESS);
  // The 1 and 2 of the call before are gone, as the whole buffer is replaced.
  EXPECT_THAT(ValuesOf(*list_), ElementsAre(200, 0, 0));

  const int16_t matrix[] = {1, 2, 3, 4, 5, 6, 7, 8};
  EXPECT_EQ(Set("matrix", IMX_INT16, {2, 2}, matrix), IMX_SUCCESS);
  EXPECT_THAT(ValuesOf(*matrix_), ElementsAre(1, 2, 3, 4));
  // Gives two layers where the table has one, so only the first four values are used.
  EXPECT_EQ(Set("matrix", IMX_INT16, {2, 2, 2}, matrix), IMX_SUCCESS);
  EXPECT_THAT(ValuesOf(*matrix_), ElementsAre(1, 2, 3, 4));
  // The second dimension is not the table's last, so 3 instead of 2 is a mismatch even though
  // there are enough values.
  EXPECT_EQ(Set("matrix", IMX_INT16, {2, 3}, matrix), IMX_PARAMETER_MISMATCH);
  // The width is the same, but arrays need the very same element type.
  EXPECT_EQ(Set("matrix", IMX_UINT16, {2, 2}, matrix), IMX_PARAMETER_MISMATCH);
  // Fits would accept this, as the table needs just 1 of the 65 layers. The refusal comes from the
  // checks of the type and the hardware limits before it.
  EXPECT_EQ(Set("matrix", IMX_INT16, {2, 2, 65}, matrix),
            IMX_PARAMETER_MISMATCH);
  // Unlike a scalar, an array with an unknown name is an error.
  EXPECT_EQ(Set("other", IMX_INT16, {2}, matrix), IMX_INVALID_ARGUMENT);
  EXPECT_THAT(ValuesOf(*matrix_), ElementsAre(1, 2, 3, 4));
}

}  // namespace
}  // namespace imx_internal
