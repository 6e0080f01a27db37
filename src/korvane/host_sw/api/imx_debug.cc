#include "korvane/host_sw/api/imx_debug.h"

#include <algorithm>
#include <cstddef>
#include <fstream>
#include <iterator>
#include <optional>

#include "absl/hash/hash.h"
#include "absl/strings/numbers.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "absl/types/span.h"
#include "base/log.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/compiler/execution/register_text.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace imx_internal {
namespace {

using common::hardware::IpuDescription;
using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::software::BufferDescription;
using korvane::RegisterGrid;

struct Memory {
  const char* name;
  IpuMemoryType type;
  bool is_scalar;
  bool has_halo;  // Around the lanes.
};
constexpr Memory kMemories[] = {
    {"t", common::hardware::STP_TEMP_REGISTER, false, false},
    {"s", common::hardware::STP_SHIFT_REGISTER, false, true},
    {"spill", common::hardware::STP_SPILL_MEMORY, false, false},
    {"sheet", common::hardware::STP_SHEET_MEMORY, false, true},
    {"sspill", common::hardware::STP_SCALAR_DATA_MEMORY, true, false},
    {"sconst", common::hardware::STP_SCALAR_CONSTANT_MEMORY, true, false}};

struct Place {
  const Memory* memory;
  int32_t index;
};

std::optional<Place> ParsePlace(absl::string_view token) {
  const size_t digits = token.find_first_of("0123456789");
  if (digits == absl::string_view::npos) return std::nullopt;
  const auto memory = std::find_if(
      std::begin(kMemories), std::end(kMemories), [&](const Memory& candidate) {
        return token.substr(0, digits) == candidate.name;
      });
  int32_t index;
  if (memory == std::end(kMemories) ||
      !absl::SimpleAtoi(token.substr(digits), &index)) {
    return std::nullopt;
  }
  return Place{memory, index};
}

// 16 bits of each lane, or of a single place.
std::optional<RegisterGrid> ReadPlace(const Place& place, int32_t stp_id,
                                      const IpuDescription& ipu,
                                      imx_hal::HalInterface* hal) {
  const auto& [memory, index] = place;
  const auto& stp = ipu.stp_desc;
  BufferDescription values =
      memory->is_scalar
          ? BufferDescription(1, 16)
          : BufferDescription(common::software::BUFFER_LAYOUT_TILED,
                              stp.GetSheetWidth(memory->has_halo),
                              stp.GetSheetHeight(memory->has_halo), 1, 16, 1);
  const int64_t size = values.ComputeSize();
  const int64_t offset = index * size;
  if (offset > INT32_MAX || !values.AllocateHostMemory()) return std::nullopt;
  const IpuMemoryLocation location = {
      {{common::hardware::STP_NODE, stp_id}, memory->type},
      static_cast<int32_t>(offset)};
  std::optional<RegisterGrid> grid;
  if (hal->ReadBlobFromMemory(location, static_cast<uint32_t>(size),
                              {imx_hal::HOST_DRAM, values.base_address}) == 0) {
    grid = memory->is_scalar ? RegisterGrid(1, 1)
                             : RegisterGrid(stp.simd_width, stp.simd_height);
    for (size_t i = 0; i < grid->values.size(); ++i) {
      const auto lane = static_cast<int64_t>(i);
      grid->values[i] =
          values.ReadComponent(lane % grid->width, lane / grid->width, 0);
    }
  }
  values.FreeHostMemory();
  return grid;
}

}  // namespace

std::string FormatDebugStatement(const DebugStatement& statement,
                                 int32_t stp_id, const IpuDescription& ipu,
                                 imx_hal::HalInterface* hal) {
  const std::vector<std::string>& tokens = statement.tokens;
  std::string text;
  for (size_t i = 0; i < tokens.size(); ++i) {
    const absl::string_view token = tokens[i];
    if (token.size() >= 2 && token[0] == '"') {
      text += absl::StrReplaceAll(token.substr(1, token.size() - 2),
                                  {{"\\n", "\n"}});
      continue;
    }
    const std::optional<Place> low_place = ParsePlace(token);
    std::optional<RegisterGrid> values;
    if (low_place.has_value()) values = ReadPlace(*low_place, stp_id, ipu, hal);
    auto modifiers = korvane::InstructionModifiers::Unsigned16();
    if (statement.width == 32 && i + 1 < tokens.size()) {
      const std::optional<Place> high_place = ParsePlace(tokens[i + 1]);
      if (low_place.has_value() && high_place.has_value() &&
          low_place->memory == high_place->memory) {
        const auto high = ReadPlace(*high_place, stp_id, ipu, hal);
        for (size_t lane = 0; high.has_value() && values.has_value() &&
                              lane < high->values.size();
             ++lane) {
          values->values[lane] |= high->values[lane] << 16;
        }
        if (!high.has_value()) values.reset();
        modifiers = {korvane::INSTRUCTION_MODIFIER_b32};
        ++i;
      }
    }
    text += values.has_value() ? korvane::RegisterToText(modifiers, *values)
                               : absl::StrCat("(cannot read ", token, ")\n");
  }
  return text;
}

void LogDmaChannelRegisters(int32_t channel_id) {
  const std::string folder =
      absl::StrCat("/sys/kernel/debug/korvane/dma/channel", channel_id);
  const auto read = [&folder](const char* name) {
    std::ifstream file(folder + name);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  LOG(INFO) << "(debugfs) DmaChannel CSRs for channel: " << channel_id << "\n"
            << read("/regs");
  LOG(INFO) << "(debugfs) DmaChannel Stats for channel: " << channel_id << "\n"
            << read("/stats");
}

std::string DescribeDeviceBuffer(ImxDeviceBuffer* buffer, bool with_contents) {
  const uint8_t* const bytes = buffer->Map();
  const size_t size = bytes != nullptr ? buffer->size() : 0;
  std::string text = absl::StrCat(
      "Buffer Handle=", absl::Hex(reinterpret_cast<uintptr_t>(buffer)),
      " size_bytes=", buffer->size(),
      " host_vaddress=", absl::Hex(reinterpret_cast<uintptr_t>(bytes)),
      " locked=", buffer->IsLocked(), " on_device=", buffer->IsOnDevice(),
      " on_host=", buffer->IsOnHost(),
      " hash=", absl::HashOf(absl::MakeConstSpan(bytes, size)));
  if (!with_contents) return text;
  if (bytes == nullptr) {
    return text + " Cannot dump contents of unallocated/un-mapped buffer";
  }
  constexpr size_t kBytesPerLine = 24;
  text += " Hex contents:";
  for (size_t i = 0; i < buffer->size(); ++i) {
    absl::StrAppend(&text, i % kBytesPerLine == 0 ? "\n  " : "",
                    absl::Hex(bytes[i], absl::kZeroPad2), " ");
  }
  return text;
}

absl::string_view FileNameWithoutExtension(absl::string_view path) {
  return path.substr(0, path.rfind('.'));
}

}  // namespace imx_internal
