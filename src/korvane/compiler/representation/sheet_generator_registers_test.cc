/*
 * Checks the word counts, the bit layout, the round trip through words and the guard on
 * unsupported fields. The death tests match fragments of the fatal messages, so rewording those
 * messages breaks them.
 */
#include "korvane/compiler/representation/sheet_generator_registers.h"

#include "gtest/gtest.h"

namespace korvane {
namespace {

using common::hardware::LineBufferAddress;
using common::hardware::PaddingMethod;

constexpr SheetGeneratorFeatures kNone;
constexpr SheetGeneratorFeatures kSpanning = {true, false};
constexpr SheetGeneratorFeatures kAll = {true, true};

// The whole image that the registers can tell.
LineBufferAddress MakeAddress() {
  LineBufferAddress address;
  address.pool_id = 3;
  address.lb_id = 5;
  address.ptr_id = 2;
  address.x_abstract_min = address.y_abstract_min = -100000;
  address.x_abstract_max = address.y_abstract_max = 100000;
  return address;
}

TEST(SheetGeneratorRegistersTest, FeaturesAddWords) {
  EXPECT_EQ(SheetGeneratorRegisters(kNone).NumWords(), 10);
  EXPECT_EQ(SheetGeneratorRegisters(kSpanning).NumWords(), 13);
  EXPECT_EQ(SheetGeneratorRegisters(kAll).NumWords(), 16);
  // Ten words are numbered 0 to 9, so 10 is the first to be refused. The matched text comes from
  // the condition that CHECK prints.
  EXPECT_DEATH(SheetGeneratorRegisters(kNone).EncodeWord(10), "NumWords");
}

TEST(SheetGeneratorRegistersTest, AddressesBecomeWords) {
  LineBufferAddress address = MakeAddress();
  address.slice_id_width = 2;
  address.slice_id_lsb = 1;
  address.padding = {PaddingMethod::CONSTANT, 7};
  SheetGeneratorRegisters registers(kAll);
  registers.Configure(address);
  // lbp_id 3, lb_id 5 at bit 5 and rdptr_id 2 at bit 9: 3 + 160 + 1024.
  EXPECT_EQ(registers.EncodeWord(0), 0x4A3);
  // slice_id_lsb 1, slice_id_width 2 at bit 4 and padding code 3 at bit 6: 1 + 32 + 192.
  EXPECT_EQ(registers.EncodeWord(10), 0xE1);
  EXPECT_EQ(registers.EncodeWord(11), 0x8000);
  EXPECT_EQ(registers.EncodeWord(12), 0x7FFF);
  EXPECT_EQ(registers.EncodeWord(15), 7);
}

// A second set that decodes what the first has encoded is like it.
TEST(SheetGeneratorRegistersTest, WordsReadBack) {
  SheetGeneratorRegisters registers(kAll);
  for (int32_t word = 0; word < registers.NumWords(); ++word) {
    for (int32_t bit = 0; bit < 16; ++bit) {
      registers.DecodeWord(word, static_cast<uint16_t>(1 << bit));
      const uint16_t encoded = registers.EncodeWord(word);
      // A bit that no field covers, such as bit 15 of word 0, reads back as 0. The registers are
      // reused, so this also fails if decoding leaves a bit from the round before.
      EXPECT_TRUE(encoded == 0 || encoded == 1 << bit) << word << ":" << bit;
    }
  }
}

TEST(SheetGeneratorRegistersTest, SomeFieldsAreMoreThanTheirBits) {
  SheetGeneratorRegisters registers(kNone);
  // Only bit 8 is set, the lowest of y_scale_whole; x_scale_whole reads 0 and so becomes 32.
  registers.DecodeWord(1, 0x0100);
  EXPECT_EQ(registers.x_scale_whole, 32);
  EXPECT_EQ(registers.y_scale_whole, 1);
  EXPECT_EQ(registers.EncodeWord(1), 0x0100);

  registers.DecodeWord(4, 0x003F);
  EXPECT_EQ(registers.array_x, -1);
  EXPECT_EQ(registers.EncodeWord(4), 0x003F);

  registers.DecodeWord(2, 0x1234);
  EXPECT_EQ(registers.x_scale_fractional, 0x34);
  EXPECT_EQ(registers.y_upsample_offset, 0x12);
  registers.x_scale_fractional = 0;
  EXPECT_EQ(registers.EncodeWord(2), 0x1234) << "The offset wins";
}

TEST(SheetGeneratorRegistersTest, MissingFeaturesKeepTheirFields) {
  SheetGeneratorRegisters registers(kSpanning);
  // Passes although the y bounds need padding, because clamping brings them to their initial
  // values.
  registers.Configure(MakeAddress());
  registers.DecodeWord(10, 0x21);
  EXPECT_EQ(registers.slice_id_width, 2);
  // Bit 6 is the lowest of padding_mode, which this feature set lacks.
  registers.DecodeWord(10, 0x40, /*check_all_fields=*/false);
  EXPECT_EQ(registers.padding_mode, 0);
  EXPECT_DEATH(registers.DecodeWord(10, 0x40),
               "SHG field PaddingMode not supported by feature set");

  LineBufferAddress address = MakeAddress();
  address.y_abstract_min = 0;
  EXPECT_DEATH(registers.Configure(address), "YAbstractMin not supported");
}

TEST(SheetGeneratorRegistersTest, RefusesPaddingsThatItCannotDo) {
  SheetGeneratorRegisters registers(kAll);
  LineBufferAddress address = MakeAddress();
  address.padding.method = PaddingMethod::SYMMETRIC;
  // The 3 is the enumeration's number for SYMMETRIC, not a register code.
  EXPECT_DEATH(registers.Configure(address), "Unexpected padding_method: 3");
  address.padding = {PaddingMethod::PERIODIC, 2};
  EXPECT_DEATH(registers.Configure(address), "period == 1");
}

TEST(SheetGeneratorRegistersTest, TellsLoadsFromStores) {
  SheetGeneratorRegisters registers(kNone);
  registers.mode = 1;
  EXPECT_TRUE(registers.IsEmptyLoad());
  registers.x_size = 4;
  EXPECT_TRUE(registers.IsLoad());
  EXPECT_FALSE(registers.IsEmptyLoad());
  // A store needs mode to be 0 again, not just dst to be set. x_size is still 4, so the store is
  // not empty.
  registers.mode = 0;
  registers.dst = 1;
  EXPECT_TRUE(registers.IsStore());
  EXPECT_FALSE(registers.IsEmptyStore());
}

}  // namespace
}  // namespace korvane
