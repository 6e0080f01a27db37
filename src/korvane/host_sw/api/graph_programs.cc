/*
 * Turns the machine words of a graph's programs into the form that this process uploads, and takes
 * that form to files and back. With DMA a program lives in `ram`, otherwise in `words`; GetBytes
 * reads whichever applies, and GetBinaryType marks what is saved so that LoadProgram can tell the
 * two forms apart. SaveProgram names a file after a hash of its bytes, which lets equal programs
 * share it, and writes it through WriteWholeFile. GetWords undoes the byte order of the RAM form.
 */
#include "korvane/host_sw/api/graph_programs.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <optional>

#include "absl/strings/str_cat.h"
#include "base/file_path.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/api/session.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using precompiled_graph_proto::ProgramBinary;

// More than any processor can hold.
constexpr int32_t kMaxProgramBytes = 1 << 24;

ProgramBinary::BinaryType GetBinaryType() {
  return UseDmaForUpload() ? ProgramBinary::BINARY_TYPE_IRAM_IMAGE
                           : ProgramBinary::BINARY_TYPE_BLOB;
}

// MurmurHash2, which names the files.
uint32_t Hash(const std::string& bytes) {
  constexpr uint32_t kMultiplier = 0x5bd1e995;
  // The seed is 0, so the hash starts as the length alone. The result ends up in file names: if it
  // changed, SaveProgram would no longer find the files written before and would store the
  // programs again.
  auto hash = static_cast<uint32_t>(bytes.size());
  size_t i = 0;
  for (; i + 4 <= bytes.size(); i += 4) {
    uint32_t word = 0;
    // Puts the first byte lowest, whatever the byte order of the host: 01 02 03 04 gives
    // 0x04030201.
    for (size_t j = 4; j-- > 0;) {
      word = word << 8 | static_cast<uint8_t>(bytes[i + j]);
    }
    word *= kMultiplier;
    word ^= word >> 24;
    hash = hash * kMultiplier ^ word * kMultiplier;
  }
  if (i < bytes.size()) {
    for (size_t j = i; j < bytes.size(); ++j) {
      hash ^= uint32_t{static_cast<uint8_t>(bytes[j])} << 8 * (j - i);
    }
    hash *= kMultiplier;
  }
  hash ^= hash >> 13;
  hash *= kMultiplier;
  return hash ^ hash >> 15;
}

// Nothing if there is no such file.
std::optional<std::string> ReadFile(const std::string& path) {
  const auto bytes = pellux::ReadFileToVector(path);
  if (!bytes.has_value()) return std::nullopt;
  return std::string(bytes->begin(), bytes->end());
}

// As the file has them.
util::StatusOr<std::string> GetBytes(const ImxCompiledGraph::Program& program) {
  if (program.ram == nullptr) return program.words;
  if (program.ram->Lock() != IMX_SUCCESS) {
    return util::InternalError("Cannot read " + program.name);
  }
  // A span does not own its bytes, so they are copied before Unlock.
  const absl::Span<const uint8_t> bytes = program.ram->bytes();
  std::string copy(bytes.begin(), bytes.end());
  program.ram->Unlock();
  return copy;
}

}  // namespace

ImxError MakeProgram(const std::string& name, const std::string& words,
                     ImxCompiledGraph::Program* program) {
  program->name = name;
  if (!UseDmaForUpload()) {
    program->words = words;
    return IMX_SUCCESS;
  }
  const MemoryAllocator* const allocator = MemoryAllocator::GetInstance();
  if (allocator != nullptr) {
    program->ram = RamImage::CreateForProgram(
        *allocator,
        {reinterpret_cast<const uint8_t*>(words.data()), words.size()});
  }
  // Without an allocator `ram` stays null too, so that case also ends as out of memory.
  return program->ram != nullptr ? IMX_SUCCESS : IMX_OUT_OF_MEMORY;
}

ImxError TransferAhead(const ImxDevice& device,
                       const ImxCompiledGraph::Program& program) {
  // Having nothing to do counts as success. A program without a RAM image is settled before the
  // session is asked for.
  return program.ram != nullptr && FlagValue(FLAGS_pretransfer_pcgs) &&
                 Session::GetInstance().UsesCommandQueues()
             ? program.ram->CopyToDevice(device.hal())
             : IMX_SUCCESS;
}

util::StatusOr<ProgramBinary> SaveProgram(
    const ImxCompiledGraph::Program& program, int32_t stp_id,
    const std::string& folder) {
  ASSIGN_OR_RETURN(const std::string bytes, GetBytes(program));
  ProgramBinary stored;
  stored.set_name(program.name);
  stored.set_type(GetBinaryType());
  stored.set_stp_id(stp_id);
  // Counts the bytes of the file, not the words given to MakeProgram: with DMA, 16 bytes of words
  // can become 32.
  stored.set_size_bytes(static_cast<int32_t>(bytes.size()));
  const std::string hash = absl::StrCat(Hash(bytes));
  for (int i = 0;; ++i) {
    // Other programs may have the same hash.
    stored.set_filename((i == 0 ? hash : absl::StrCat(hash, "-", i)) +
                        ".bpisa");
    const std::string path = base::JoinPath(folder, stored.filename());
    const std::optional<std::string> existing = ReadFile(path);
    // A file with equal bytes is shared. One with other bytes sends the loop to the next name:
    // 123.bpisa, then 123-1.bpisa, then 123-2.bpisa.
    if (existing == bytes) return stored;
    if (existing.has_value()) continue;
    RETURN_IF_ERROR(WriteWholeFile(path, bytes));
    return stored;
  }
}

util::StatusOr<ImxCompiledGraph::Program> LoadProgram(
    const ProgramBinary& stored, const std::string& folder) {
  const std::string& file_name = stored.filename();
  if (stored.type() != GetBinaryType()) {
    return util::MakeInvalidArgumentStatus()
           << "precompiled_graph_proto::ProgramBinary::"
           << ProgramBinary::BinaryType_Name(GetBinaryType())
           << " == proto_blob.type(): " << stored.ShortDebugString();
  }
  // Sizes are checked before the cast to size_t, which would make -1 a huge number. Zero must go
  // as well, since empty words would match it at the end and a missing file would count as loaded.
  // A name with a slash could lead out of the folder.
  if (stored.size_bytes() <= 0 || stored.size_bytes() > kMaxProgramBytes ||
      file_name.empty() || file_name.find('/') != std::string::npos ||
      file_name == "..") {
    return util::MakeInvalidArgumentStatus()
           << "Not a program: " << stored.ShortDebugString();
  }
  const std::string path = base::JoinPath(folder, file_name);
  const auto size = static_cast<size_t>(stored.size_bytes());
  ImxCompiledGraph::Program program;
  program.name = stored.name();
  std::error_code error;
  // With an error code this does not throw; it returns the largest uintmax_t, which no size
  // allowed above can equal.
  if (std::filesystem::file_size(path, error) == size && !error) {
    if (!UseDmaForUpload()) {
      program.words = ReadFile(path).value_or("");
    } else if (const auto* const allocator = MemoryAllocator::GetInstance()) {
      program.ram = RamImage::CreateFromFile(*allocator, path, size);
    }
  }
  // Whatever failed before leaves `ram` null and `words` empty, and as `size` is at least 1, that
  // ends in the error below. Words are measured again, as the file may have changed since its size
  // was taken.
  if (program.ram != nullptr || program.words.size() == size) return program;
  return util::MakeInvalidArgumentStatus()
         << "Error reading: " << path << " " << size;
}

util::StatusOr<std::string> GetWords(const ImxCompiledGraph::Program& program) {
  ASSIGN_OR_RETURN(std::string bytes, GetBytes(program));
  if (program.ram == nullptr) return bytes;
  // There, the bytes of each word run backwards.
  constexpr size_t kWordBytes = 16;
  // Each group of 16 turns on its own, so 32 bytes are two reversals. A shorter rest stays as it
  // is.
  for (size_t i = 0; i + kWordBytes <= bytes.size(); i += kWordBytes) {
    std::reverse(&bytes[i], &bytes[i] + kWordBytes);
  }
  return bytes;
}

util::Status WriteWholeFile(const std::string& path, const std::string& bytes) {
  // Others may write the same file now.
  const std::string new_path = absl::StrCat(path, ".", gettid());
  std::ofstream file(new_path, std::ios::binary);
  file << bytes;
  file.close();
  // Closing has flushed the buffer, so failed writes show in good() before the old file is
  // replaced. The new file lies in the same folder, where rename swaps it in as one step.
  if (file.good() && std::rename(new_path.c_str(), path.c_str()) == 0) {
    return util::OkStatus();
  }
  // Built before the removal, which may change errno.
  const util::Status status = util::MakeInvalidArgumentStatus()
                              << "Cannot write " << path << ": "
                              << std::strerror(errno);
  std::remove(new_path.c_str());
  return status;
}

}  // namespace imx_internal
