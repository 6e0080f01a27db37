/*
 * Compiles small programs, runs them on simulated chips and compares the memory of the output with
 * what the test works out itself. A SummingGraph stands for the device and compiles, nodes say how
 * images lie in their buffers, and RunGraph needs both the compiled graph and the bindings. The
 * tests go through gaps, tiles, packed values, types, borders and crops, partly with stripes.
 * Where a chip cannot do something, Compile must return null, and some tests then look for the
 * reason in the log. Devices at places other than kHere run in a process of their own.
 */
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <limits>
#include <numeric>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "korvane/host_sw/api/summing_graph.h"

// Where images lie: in the memory of hosts, which have gaps between rows and
// several images in a buffer, and on the plane that they share with others.
namespace imx_internal {
namespace {

using testing::Contains;
using testing::HasSubstr;

// One way to lay out an image, used for input and output alike. Extents that are left out count as
// 1, and a stride of 0 means that there are no gaps.
struct Layout {
  const char* name;
  std::vector<int32_t> extents;  // Columns, rows, planes, components of each.
  ImxNumericType type = IMX_UINT16;  // In memory.
  int32_t offset = 0;                // In bytes, as the strides.
  std::vector<int32_t> strides = {0, 0, 0, 0};
  // Cases that name no other type need no conversion. As the default reads the type in memory,
  // this field must come after it.
  ImxNumericType program_type = type;
};

// A chip and the place where it is simulated. Two machines may share a chip, so the names tell
// them apart.
struct Machine {
  const char* name;
  korvane::Chip chip;
  SimulatedDevice::Place place;
};

class ImageLayoutsTest
    : public testing::TestWithParam<std::tuple<Machine, Layout>> {
 protected:
  static void Check(const SummingGraph& summing, int32_t stripe_width);

  // Lets the loops below treat images of one to four dimensions alike, as they run once for a
  // missing one.
  static int64_t Extent(size_t dimension) {
    const std::vector<int32_t>& extents = std::get<Layout>(GetParam()).extents;
    return dimension < extents.size() ? extents[dimension] : 1;
  }
};

// Adds something to each component. What lies between the pixels stays.
void ImageLayoutsTest::Check(const SummingGraph& summing,
                             int32_t stripe_width) {
  const Layout& layout = std::get<Layout>(GetParam());
  const int64_t value_size = NumericTypeSizeInBytes(layout.type);
  // These are worked out here rather than taken from the code under test. A pixel is as long as
  // its components together, and the components themselves are dense.
  int64_t strides[] = {value_size * Extent(3), 0, 0, value_size};
  for (const int i : {0, 1, 2}) {
    // A stride from the layout replaces the dense one before the next is derived from it. With 71
    // columns of 16 bits, rows would take 142 bytes; the layout asks for 150, so a plane of 39
    // rows has 5850.
    if (i > 0) strides[i] = strides[i - 1] * Extent(i - 1);
    if (layout.strides[i] != 0) strides[i] = layout.strides[i];
  }
  // The 50 bytes at the end belong to no pixel, so a write beyond the image shows up in the
  // comparison.
  const int64_t size = layout.offset + strides[2] * Extent(2) + 50;

  std::string program = "[add]\n!visa\n";
  // The last index runs through the components of a plane and then through the next plane. Each
  // one gets a different number added, so mixed-up planes or components give wrong sums.
  for (int64_t i = 0; i < Extent(2) * Extent(3); ++i) {
    absl::StrAppend(&program, "input t0 <- __in[x][y][", i,
                    "];\nadd t0 <- t0, ", i + 1, ";\noutput __out[x][y][", i,
                    "] <- t0;\n");
  }
  program += "terminate;\n";

  std::vector<ImxNode*> nodes;
  std::vector<ImxTransferNodeBinding> bindings;
  std::vector<uint8_t*> memory;
  for (const auto type : {IMX_DMA_INPUT_NODE, IMX_DMA_OUTPUT_NODE}) {
    ImxCreateTransferNodeInfo info;
    ImxDefaultCreateTransferNodeInfo(&info);
    info.type = type;
    info.parameter_type.element_type = layout.program_type;
    info.storage.element_type = layout.type;
    // CanConvert wants a conversion just where the types differ, and refuses a needless one.
    if (layout.program_type != layout.type) {
      info.conversion = IMX_CONVERT_LOWBITS;
    }
    ImxShape& shape = info.parameter_type.shape;
    shape.dimensions = static_cast<int32_t>(layout.extents.size());
    for (int32_t i = 0; i < shape.dimensions; ++i) {
      shape.dimension[i].extent = layout.extents[i];
    }
    info.stripe_tag = stripe_width;
    ASSERT_EQ(ImxCreateTransferNode(&info, &nodes.emplace_back()), IMX_SUCCESS);
    ImxTransferNodeBinding& binding = bindings.emplace_back();
    binding.node = nodes.back();
    ImxBufferConfig& buffer = binding.buffer_config;
    buffer.offset_in_bytes = layout.offset;
    std::copy(layout.strides.begin(), layout.strides.end(),
              buffer.host_strides_in_bytes);
    ASSERT_EQ(ImxCreateDeviceBuffer(size, 0, &buffer.device_buffer),
              IMX_SUCCESS);
    void* address = nullptr;
    // The lock is given back at once, but the address stays in use: for the pattern now, and for
    // the result after the run. The test relies on the buffer not moving in between.
    ASSERT_EQ(ImxLockDeviceBuffer(buffer.device_buffer, &address), IMX_SUCCESS);
    ASSERT_EQ(ImxUnlockDeviceBuffer(buffer.device_buffer), IMX_SUCCESS);
    memory.push_back(static_cast<uint8_t*>(address));
    // Both buffers get the same pattern, so the bytes in the gaps of the output are known too. It
    // repeats after 251 bytes and is thus out of step with strides such as 256.
    for (int64_t i = 0; i < size; ++i) memory.back()[i] = i * i % 251;
  }

  // Copied before the run, so that offset, gaps and tail are expected to come back as they were.
  // The pixels can be worked out from it as well, because the input holds the same bytes.
  std::vector<uint8_t> expected(memory[1], memory[1] + size);
  for (int64_t plane = 0; plane < Extent(2); ++plane) {
    for (int64_t y = 0; y < Extent(1); ++y) {
      for (int64_t x = 0; x < Extent(0); ++x) {
        for (int64_t c = 0; c < Extent(3); ++c) {
          uint8_t* const pixel =
              &expected[layout.offset + x * strides[0] + y * strides[1] +
                        plane * strides[2] + c * strides[3]];
          // For a type of one byte only the lower half is copied, so the upper one must begin as
          // 0.
          uint16_t value = 0;
          std::memcpy(&value, pixel, value_size);
          // The same number as in the program, where the index is plane * components + c. Bytes
          // are at most 250 and no layout adds more than 4, so nothing overflows.
          value += plane * Extent(3) + c + 1;
          std::memcpy(pixel, &value, value_size);
        }
      }
    }
  }
  // The options go with the tag of the nodes: kStripes for a width above 0, and none for 0.
  const CompiledGraphPtr graph =
      summing.Compile(CreateGraph({program}, {"__in", "__out"}, nodes),
                      stripe_width > 0 ? kStripes : std::vector<ImxOption>());
  ASSERT_NE(graph, nullptr);
  EXPECT_TRUE(RunGraph(graph.get(), bindings));
  // Compares the whole buffer and not just the pixels, so stray writes count as errors.
  EXPECT_EQ(std::vector<uint8_t>(memory[1], memory[1] + size), expected)
      << stripe_width;
  for (const ImxTransferNodeBinding& binding : bindings) {
    ImxDeleteDeviceBuffer(binding.buffer_config.device_buffer);
    ImxDeleteNode(binding.node);
  }
}

TEST_P(ImageLayoutsTest, AreThoseOfTheHost) {
  const Machine& machine = std::get<Machine>(GetParam());
  // The device is made inside the lambda, so for the other places it comes to life in the new
  // process and not in this one. Both widths of stripes share it.
  const auto check = [&machine] {
    const SummingGraph summing(machine.chip, machine.place);
    for (const int32_t stripe_width : {0, 32}) Check(summing, stripe_width);
  };
  if (machine.place == SimulatedDevice::Place::kHere) {
    check();
  } else {
    base::RunInNewProcess(check);
  }
}

// Each layout runs on each machine, first without stripes and then with them. ChromaBehindLuma
// begins at byte 72 * 40 = 2880, behind a plane of that many bytes, and has half as many columns
// and rows with two components each.
INSTANTIATE_TEST_SUITE_P(
    Images, ImageLayoutsTest,
    testing::Combine(
        testing::Values(
            Machine{"Tavik", korvane::kTavik, SimulatedDevice::Place::kHere},
            Machine{"Pelmar", korvane::kPelmar, SimulatedDevice::Place::kHere},
            Machine{"Link", korvane::kTavik,
                    SimulatedDevice::Place::kLinkedChip},
            Machine{"JobQueues", korvane::kMirlox,
                    SimulatedDevice::Place::kOtherChip}),
        testing::Values(
            Layout{"Dense", {72, 40}},
            Layout{"RowsWithGaps", {71, 39}, IMX_UINT16, 64, {0, 150, 0, 0}},
            Layout{"PlanesWithGaps",
                   {72, 40, 3},
                   IMX_UINT16,
                   64,
                   {0, 256, 12000, 0}},
            Layout{"ColoursOfAPixel",
                   {72, 40, 1, 4},
                   IMX_UINT8,
                   0,
                   {4, 512, 0, 1}},
            Layout{"ChromaBehindLuma", {36, 20, 1, 2}, IMX_UINT8, 72 * 40},
            Layout{"BytesForWiderPrograms",
                   {72, 40},
                   IMX_UINT8,
                   0,
                   {0, 128, 0, 0},
                   IMX_UINT16},
            Layout{"PlanesForWiderPrograms",
                   {72, 40, 3},
                   IMX_UINT16,
                   0,
                   {0, 0, 0, 0},
                   IMX_UINT32},
            Layout{"OnePixel", {1, 1}}, Layout{"OneColumn", {1, 100}},
            Layout{"OneRow", {100, 1}}, Layout{"OneDimension", {100}})),
    [](const auto& info) {
      // Gives names such as DenseOnTavik. The name of the chip would not do, since Tavik and Link
      // have the same one.
      return absl::StrCat(std::get<Layout>(info.param).name, "On",
                          std::get<Machine>(info.param).name);
    });

// Older image processors only move whole blocks, as all do with tiles.
TEST(CroppedImagesTest, MayBeginAnywhereOnNewerOnes) {
  for (const auto& [chip, is_possible] :
       {std::pair(korvane::kTavik, false), {korvane::kMirlox, true}}) {
    const SummingGraph summing(chip);
    const SummingGraph::Images images(64, 48, {10, 7, 33, 20});
    const CompiledGraphPtr graph = summing.Compile(images);
    // A null graph is the right result on the older chip, which then has nothing to run.
    ASSERT_EQ(graph != nullptr, is_possible) << chip;
    if (!is_possible) continue;
    EXPECT_EQ(summing.Run(graph.get(), images), images.ExpectedOutput());
    // Takes the crop that has just worked and changes nothing but the layout of its second node,
    // so the tiles must be the reason for the refusal.
    images.nodes()[1]->storage.layout = IMX_LAYOUT_TILED;
    EXPECT_EQ(summing.Compile(images), nullptr);
  }
}

// Tiles have four rows and columns, and lie one after the other.
TEST(TiledImagesTest, AreReadAndOnNewerOnesWritten) {
  constexpr int32_t kWidth = 72, kHeight = 40;
  std::vector<uint16_t> pixels(kWidth * kHeight);
  // Each pixel has a value of its own and none is 0, so one that is moved or left out is noticed.
  std::iota(pixels.begin(), pixels.end(), 1);
  std::vector<uint16_t> tiles(pixels.size());
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      // Row 6 and column 5 are in tile 1 * 18 + 1 = 19. There they are in row 2 and column 1, so
      // the pixel goes to 16 * 19 + 2 * 4 + 1 = 313.
      const int32_t tile = y / 4 * (kWidth / 4) + x / 4;
      tiles[16 * tile + y % 4 * 4 + x % 4] = pixels[y * kWidth + x];
    }
  }
  for (const auto& [chip, writes_tiles] :
       {std::pair(korvane::kTavik, false), {korvane::kMirlox, true}}) {
    const SummingGraph summing(chip);
    for (const int32_t stripe_width : {0, 32}) {
      HostImage input(IMX_DMA_INPUT_NODE, kWidth, kHeight,
                      {0, 0, stripe_width});
      const HostImage output(IMX_DMA_OUTPUT_NODE, kWidth, kHeight,
                             {0, 0, stripe_width});
      input.node()->storage.layout = IMX_LAYOUT_TILED;
      // The vector is already in the order of the memory, so it is written as if it were linear.
      input.Write(tiles);
      for (const auto layout : {IMX_LAYOUT_LINEAR, IMX_LAYOUT_TILED}) {
        // One output image serves both layouts. With 72 columns and 40 rows the tiles are full, so
        // they take as many bytes as the rows do.
        output.node()->storage.layout = layout;
        const CompiledGraphPtr graph = summing.Compile(
            CreateGraph({"[copy]\n!visa\ninput t0 <- __in[x][y][0];\n"
                         "output __out[x][y][0] <- t0;\nterminate;\n"},
                        {"__in", "__out"}, {input.node(), output.node()}),
            stripe_width > 0 ? kStripes : std::vector<ImxOption>());
        const bool is_tiled = layout == IMX_LAYOUT_TILED;
        // Both chips must read tiles. Only an output of tiles depends on the chip.
        ASSERT_EQ(graph != nullptr, !is_tiled || writes_tiles) << chip;
        if (graph == nullptr) continue;
        EXPECT_TRUE(RunGraph(graph.get(), {input.binding(), output.binding()}));
        // The program copies pixel by pixel, so a linear output undoes the tiles of the input, and
        // a tiled one has them again.
        EXPECT_EQ(output.Read(), is_tiled ? tiles : pixels) << chip;
      }
    }
  }
}

// Four values have five bytes: the upper bits of each, and then all others.
TEST(PackedImagesTest, AreThoseOfTheHostOnAllChips) {
  constexpr int32_t kWidth = 72, kHeight = 40;
  std::vector<uint16_t> pixels(kWidth * kHeight);
  // The pixels take 2880 * 10 / 8 = 3600 of these 5760 bytes. The rest stays 0 and is compared as
  // well.
  std::vector<uint8_t> packed(2 * pixels.size());  // More than they need.
  for (size_t i = 0; i < pixels.size(); ++i) {
    // Pixel 146 is 7 * 146 = 1022 and the third of group 36, which begins at byte 180. Its upper
    // bits, 255, go to byte 182, and its lower two, which are 2, are shifted by 4 into byte 184.
    pixels[i] = 7 * i % 1024;
    uint8_t* const group = &packed[i / 4 * 5];
    group[i % 4] = static_cast<uint8_t>(pixels[i] >> 2);
    group[4] |= (pixels[i] & 3) << (2 * (i % 4));
  }
  for (const auto& [chip, place] :
       {std::pair(korvane::kTavik, SimulatedDevice::Place::kHere),
        {korvane::kTavik, SimulatedDevice::Place::kLinkedChip},
        {korvane::kMirlox, SimulatedDevice::Place::kOtherChip}}) {
    // Names from a structured binding need captures of their own before C++20, as [&] does not
    // cover them.
    base::RunInNewProcess([&, chip = chip, place = place] {
      const SummingGraph summing(chip, place);
      for (const bool reads_packed : {true, false}) {
        HostImage input(IMX_DMA_INPUT_NODE, kWidth, kHeight, {});
        HostImage output(IMX_DMA_OUTPUT_NODE, kWidth, kHeight, {});
        // One side is packed in each round and the other one is not, so reading and writing are
        // checked apart from each other.
        ImxNode* const node = (reads_packed ? input : output).node();
        node->storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
        node->conversion = IMX_CONVERT_LOWBITS;
        // The program keeps the lower 10 bits. As the pixels are below 1024, this changes none of
        // them.
        const CompiledGraphPtr graph = summing.Compile(
            CreateGraph({"[copy]\n!visa\ninput t0 <- __in[x][y][0];\n"
                         "and t0 <- t0, 1023;\n"
                         "output __out[x][y][0] <- t0;\nterminate;\n"},
                        {"__in", "__out"}, {input.node(), output.node()}));
        ASSERT_NE(graph, nullptr);
        // Clears the bytes behind the packed pixels, which have to match the zeros at the end of
        // the expected ones.
        output.Write(std::vector<uint8_t>(packed.size()));
        if (reads_packed) {
          input.Write(packed);
        } else {
          input.Write(pixels);
        }
        EXPECT_TRUE(RunGraph(graph.get(), {input.binding(), output.binding()}));
        if (reads_packed) {
          EXPECT_EQ(output.Read(), pixels) << chip;
        } else {
          EXPECT_EQ(output.Read<uint8_t>(), packed) << chip;
        }
      }
    });
  }
}

// A number in the memory of the input, the suffix with which a program moves it, and what must
// then be in the output.
struct HostNumber {
  const char* name;
  ImxNumericType input;
  int32_t number;
  const char* suffix;  // Of all instructions.
  ImxNumericType output;
  int32_t result;
};

class HostNumberTest : public testing::TestWithParam<HostNumber> {
 protected:
  // Appends the number as often as asked, lowest byte first and cut to the size of the type. As 16
  // bits, 300 becomes 44 and 1, and -10 becomes 246 and 255.
  static void Append(int32_t number, ImxNumericType type, int32_t count,
                     std::vector<uint8_t>* pixels) {
    for (int32_t i = 0; i < count * NumericTypeSizeInBytes(type); ++i) {
      const int32_t byte = i % NumericTypeSizeInBytes(type);
      pixels->push_back(static_cast<uint8_t>(number >> (8 * byte)));
    }
  }
};

TEST_P(HostNumberTest, KeepsTheBitsThatAProgramAsksFor) {
  const auto& [name, input_type, number, suffix, output_type, result] =
      GetParam();
  constexpr int32_t kSize = 24, kBorder = 7, kPlanes = 2;
  const SummingGraph summing;
  HostImage input(IMX_DMA_INPUT_NODE, kSize, kSize,
                  {0, 0, 0, kBorder, false, kPlanes, input_type});
  const HostImage output(IMX_DMA_OUTPUT_NODE, kSize, kSize,
                         {0, 0, 0, 0, false, kPlanes, output_type});
  // Reads the second plane, one row further up, and writes the value to both planes of the output.
  // This checks the choice of the plane and the border in one go.
  const CompiledGraphPtr graph = summing.Compile(
      CreateGraph({absl::StrCat("[copy]\n!visa\ninput", suffix,
                                " t0 <- __in[x][y+-1][1];\noutput", suffix,
                                " __out[x][y][0] <- t0;\noutput", suffix,
                                " __out[x][y][1] <- t0;\nterminate;\n")},
                  {"__in", "__out"}, {input.node(), output.node()}));
  ASSERT_NE(graph, nullptr);
  std::vector<uint8_t> pixels, expected;
  // The first plane is full of zeros, so reading it by mistake gives 0 instead of the number.
  Append(0, input_type, kSize * kSize, &pixels);
  Append(number, input_type, kSize * kSize, &pixels);
  for (int32_t plane = 0; plane < kPlanes; ++plane) {
    // The first row reads above the image and gets the border. The 23 rows below it get the
    // number.
    Append(kBorder, output_type, kSize, &expected);
    Append(result, output_type, kSize * (kSize - 1), &expected);
  }
  input.Write(pixels);
  ASSERT_TRUE(RunGraph(graph.get(), {input.binding(), output.binding()}));
  EXPECT_EQ(output.Read<uint8_t>(), expected);
}

// With 8 bits, 300 leaves 300 - 256 = 44, and with 16 bits, 70000 leaves 70000 - 65536 = 4464.
// 60000 is negative as a signed word, but the lower 16 bits that are written back stay the same.
INSTANTIATE_TEST_SUITE_P(
    Types, HostNumberTest,
    testing::Values(
        HostNumber{"ByteForAWord", IMX_INT8, -10, ".s.b8", IMX_INT16, -10},
        HostNumber{"ByteOfAWord", IMX_UINT16, 300, ".b8", IMX_UINT16, 44},
        HostNumber{"Word", IMX_INT16, -1000, ".s.b32", IMX_INT32, -1000},
        HostNumber{"WordWithoutASign", IMX_UINT16, 60000, ".s.b32", IMX_UINT16,
                   60000},
        HostNumber{"AllBits", IMX_UINT32, 70000, ".b32", IMX_UINT32, 70000},
        HostNumber{"LowerBits", IMX_UINT32, 70000, "", IMX_UINT32, 4464}),
    [](const auto& info) { return std::string(info.param.name); });

// Around it are pixels like its own.
TEST(ByteImagesTest, CutTheirBorderToBytes) {
  constexpr int32_t kSize = 24;
  const SummingGraph summing;
  // The second number is the lower byte of the first: -5 + 256 = 251 and 300 - 256 = 44. The image
  // is filled with it, so the border must blend in.
  for (const auto& [border, pixel] : {std::pair(-5, 251), {300, 44}}) {
    HostImage input(IMX_DMA_INPUT_NODE, kSize, kSize,
                    {0, 0, 0, border, false, 1, IMX_UINT8});
    const HostImage output(IMX_DMA_OUTPUT_NODE, kSize, kSize, {});
    input.Write(std::vector<uint8_t>(kSize * kSize, pixel));
    const CompiledGraphPtr graph = summing.Compile(
        CreateGraph({"[copy]\n!visa\ninput.b8 t0 <- __in[x][y+-1][0];\n"
                     "output __out[x][y][0] <- t0;\nterminate;\n"},
                    {"__in", "__out"}, {input.node(), output.node()}));
    ASSERT_NE(graph, nullptr);
    ASSERT_TRUE(RunGraph(graph.get(), {input.binding(), output.binding()}));
    // This includes the first row, which comes from the border.
    EXPECT_THAT(output.Read(), testing::Each(pixel));
  }
}

// Half a float is none.
TEST(FloatImagesTest, WantAllOfTheir32Bits) {
  const SummingGraph summing;
  const SummingGraph::Images images(72, 40);
  const HostImage output(IMX_DMA_OUTPUT_NODE, 72, 40,
                         {0, 0, 0, 0, false, 1, IMX_FLOAT32});
  // Must exist before Compile is called, as the errors are logged there.
  const base::LogCapture log;
  // An output without a suffix writes 16 bits, so the other half of a 32-bit pixel would be
  // missing. This has to fail when compiling, not when running.
  EXPECT_EQ(summing.Compile(CreateGraph(
                {"[copy]\n!visa\ninput t0 <- __in[x][y][0];\n"
                 "output __out[x][y][0] <- t0;\nterminate;\n"},
                {"__in", "__out"}, {images.nodes()[0], output.node()})),
            nullptr);
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("output.b32 takes them all")));
}

// There, the row above the first one is in the same block of pixels.
TEST(CroppedImagesTest, MustNotBeginWithinABlockWhereTheirPaddingIsRead) {
  constexpr int32_t kSize = 40;
  const std::vector<std::string> above = {
      "[above]\n!visa\ninput t0 <- __in[x][y+-1][0];\n"
      "output __out[x][y][0] <- t0;\nterminate;\n"};
  // This becomes one stage, which reads back the image between them.
  const std::vector<std::string> merged = {
      "[copy]\n!visa\n.property __translator_option_stage_merge_strategy=2\n"
      "input t0 <- __in[x][y][0];\noutput __mid[x][y][0] <- t0;\nterminate;\n",
      "[above]\n!visa\ninput t0 <- __mid[x][y+-1][0];\n"
      "output __out[x][y][0] <- t0;\nterminate;\n"};
  // This chip can begin a crop anywhere, as the test above shows, so the padding is what makes the
  // difference here.
  const SummingGraph summing(korvane::kMirlox);
  std::vector<uint16_t> pixels(kSize * kSize);
  std::iota(pixels.begin(), pixels.end(), 1);
  for (const auto& programs : {above, merged}) {
    // The input begins at row 5, and the programs read one row above the one they write. An output
    // from row 5 on needs row 4, which is padding, while one from row 6 on stays within the image.
    for (const auto& [first_row, is_possible] :
         {std::pair(5, false), {6, true}}) {
      HostImage input(IMX_DMA_INPUT_NODE, kSize, kSize, {0, 5});
      const HostImage output(IMX_DMA_OUTPUT_NODE, kSize, 4, {0, first_row});
      const base::LogCapture log;
      const CompiledGraphPtr graph = summing.Compile(CreateGraph(
          programs, {"__in", "__out"}, {input.node(), output.node()}));
      ASSERT_EQ(graph != nullptr, is_possible)
          << first_row << " " << programs.size();
      if (graph == nullptr) {
        // The message names the input and its first pixel, even if two programs became one stage.
        EXPECT_THAT(log.Errors(),
                    Contains(HasSubstr("__in begins at column 0 and row 5")));
        continue;
      }
      input.Write(pixels);
      EXPECT_TRUE(RunGraph(graph.get(), {input.binding(), output.binding()}));
      // Rows 6 to 9 of the output come from rows 5 to 8, which are the first four in the memory of
      // the input.
      EXPECT_EQ(output.Read(), std::vector<uint16_t>(
                                   pixels.begin(), pixels.begin() + 4 * kSize));
    }
  }
}

// Programs count columns and rows with 16 bits.
TEST(DistantImagesTest, AreWhereTheHostSaysOrRefused) {
  constexpr int32_t kSize = 48;
  const SummingGraph summing;
  std::vector<uint16_t> pixels(kSize * kSize);
  std::iota(pixels.begin(), pixels.end(), 1);
  // Signed 16 bits go from -32768 to 32767, and the 48 pixels from 32000 on end at 32047. 40000 on
  // either side is too far for programs but within the 2^20 of GetImageRegion, and the last two
  // are beyond that as well. The largest place leaves room for the extent, so its end still fits
  // into 32 bits.
  for (const auto& [place, is_near] :
       {std::pair(-32768, true),
        {32000, true},
        {-40000, false},
        {40000, false},
        {std::numeric_limits<int32_t>::min(), false},
        {std::numeric_limits<int32_t>::max() - kSize, false}}) {
    for (const int32_t stripe_width : {0, 32}) {
      // Input and output lie at the same place, so the program can copy without an offset.
      HostImage input(IMX_DMA_INPUT_NODE, kSize, kSize,
                      {place, place, stripe_width});
      const HostImage output(IMX_DMA_OUTPUT_NODE, kSize, kSize,
                             {place, place, stripe_width});
      const base::LogCapture log;
      const CompiledGraphPtr graph = summing.Compile(
          CreateGraph({"[copy]\n!visa\ninput t0 <- __in[x][y][0];\n"
                       "output __out[x][y][0] <- t0;\nterminate;\n"},
                      {"__in", "__out"}, {input.node(), output.node()}),
          stripe_width > 0 ? kStripes : std::vector<ImxOption>());
      // Stripes make no difference to what is possible, so both widths expect the same.
      ASSERT_EQ(graph != nullptr, is_near) << place;
      if (graph == nullptr) {
        EXPECT_THAT(log.Errors(), Contains(HasSubstr("invalid_argument")));
        continue;
      }
      input.Write(pixels);
      EXPECT_TRUE(RunGraph(graph.get(), {input.binding(), output.binding()}));
      // The place changes the coordinates but not the memory, so the pixels come back in the same
      // order.
      EXPECT_EQ(output.Read(), pixels) << place;
    }
  }
}

}  // namespace
}  // namespace imx_internal
