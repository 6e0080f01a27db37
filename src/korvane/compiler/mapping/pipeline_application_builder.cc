/*
 * Turns a mapped pipeline into an application that lists the data its programs load and the
 * parameters they read. Constant buffers and lookup tables come first: each becomes one or more
 * blobs with a location for every program that reads it. The symbols of each compute stage are
 * then bound to entries of these blobs or added as scalars. Stages must have their processors by
 * then, since locations name them.
 */
#include "korvane/compiler/mapping/pipeline_application_builder.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuDescription;
using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::hardware::StencilProcessorDescription;
using common::software::DataType;

constexpr char kEmulate32bitIo[] = "__option_emulate_32bit_io";

// A number that a program reads.
constexpr int32_t kProgramParameter = 2;

// Addresses count entries, while locations hold bytes.
constexpr int32_t kBytesPerEntry = 2;

// --- Blobs

// Scalars come first in the memory of data, then in that of constants.
IpuMemoryLocation LocationOf(const ProgramBuffer& buffer,
                             PipelineBuffer::Kind kind, const IpuNode& node,
                             const StencilProcessorDescription& processor) {
  const auto at = [&node](IpuMemoryType memory, int64_t entry) {
    return IpuMemoryLocation{{{node.type(), node.id()}, memory},
                             static_cast<int32_t>(entry * kBytesPerEntry)};
  };
  // In vector memories an address stands for one entry in every lane. With 16 by 16 lanes, address
  // 3 is entry 768, at byte 1536. The product is taken in 64 bits.
  const int64_t lanes = int64_t{processor.simd_width} * processor.simd_height;
  if (kind == PipelineBuffer::LUT) {
    return at(common::hardware::STP_VECTOR_BROADCAST_MEMORY,
              buffer.address * lanes);
  }
  if (kind == PipelineBuffer::BLOCK_CONSTANTS) {
    return at(common::hardware::STP_VECTOR_MEMORY, buffer.address * lanes);
  }
  // Addresses run on from one scalar memory into the other. If the first has 8 entries, address 10
  // is entry 2 of the constants, at byte 4.
  const int64_t constant = buffer.address - processor.scalar_memory_entries;
  return constant < 0
             ? at(common::hardware::STP_SCALAR_DATA_MEMORY, buffer.address)
             : at(common::hardware::STP_SCALAR_CONSTANT_MEMORY, constant);
}

// On which its readers agree.
util::StatusOr<DataType> DataTypeOf(const PipelineBuffer& buffer) {
  // Programs declare the type under the name of the operation that loads the data, not under that
  // of the buffer.
  const std::string& symbol =
      buffer.GetUniqueWriter()->program_or_operation_name();
  std::set<DataType> types;
  for (const PipelineStage* reader : buffer.readers()) {
    types.insert(reader->program()->symbol_table().GetExternalType(symbol));
  }
  // Asked first, since a type that is unknown to all readers would pass as the one they agree on.
  if (types.count(common::software::DATA_TYPE_UNKNOWN) != 0) {
    return util::MakeInvalidArgumentStatus()
           << "Unknown data type for symbol: " << symbol;
  }
  if (types.size() != 1) {
    return util::MakeInvalidArgumentStatus()
           << "Stages read " << symbol << " with different data types. "
           << ".external_type " << symbol
           << " INT 16 in each of them would tell which it has";
  }
  return *types.begin();
}

util::Status CheckFirstIndex(const PipelineBuffer& buffer,
                             const ProgramBuffer& program_buffer) {
  // A blob begins with index 0, so a program has to count from there. If its first index is -4,
  // the message proposes to add 4.
  if (program_buffer.min_z == 0) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << "A constant buffer or LUT has a non-zero offset, which is "
            "currentlyunsupported. Buffer: "
         << buffer << ". The first index of " << buffer.program_buffer_name()
         << " is " << program_buffer.min_z
         << ": something like add.s st0 <- st0, " << -program_buffer.min_z
         << " makes it 0";
}

// Still without a place.
util::StatusOr<std::unique_ptr<DataBlob>> MakeDataBlob(
    const PipelineBuffer& buffer, const ProgramBuffer& program_buffer,
    const StencilProcessorDescription& processor) {
  auto blob = std::make_unique<DataBlob>(
      buffer.GetUniqueWriter()->program_or_operation_name() + ".data",
      buffer.program_buffer_name());
  ASSIGN_OR_RETURN(const DataType type, DataTypeOf(buffer));
  blob->set_data_type(type);
  // The last index belongs to the buffer: 255 means 256 entries.
  const auto num_entries = static_cast<int32_t>(program_buffer.max_z + 1);
  // Block constants have a value for each lane, so their entries are the third extent. Other kinds
  // are plain lists.
  RETURN_IF_ERROR(
      blob->SetExtents(buffer.kind() == PipelineBuffer::BLOCK_CONSTANTS
                           ? std::vector{processor.simd_width,
                                         processor.simd_height, num_entries}
                           : std::vector{num_entries}));
  if (buffer.kind() == PipelineBuffer::LUT) {
    blob->SetPartitioning(buffer.GetPartitionParameters(),
                          program_buffer.partition_minimum_size);
  }
  return blob;
}

// --- Parameters

void CollectSymbols(const Instruction& instruction,
                    std::vector<std::string>* names) {
  // Leaves out the children, too.
  if (assembler::IsNonEncodable(instruction)) return;
  for (const Operand* input : instruction.Inputs()) {
    if (input->IsSymbol()) names->push_back(input->ToString());
  }
  // Names that occur several times are listed several times; AddSymbols copes with that.
  for (const Instruction* child : instruction.Children()) {
    CollectSymbols(*child, names);
  }
}

// Holds the application while it grows, and which blob each stage reads from which buffer. It
// refers to the pipeline and the description, so both have to outlive it.
class Builder {
 public:
  Builder(const Pipeline& pipeline, const IpuDescription& ipu)
      : pipeline_(pipeline),
        ipu_(ipu),
        application_(
            std::make_unique<CompiledApplication>(pipeline.GetProgramType())) {}

  util::StatusOr<std::unique_ptr<CompiledApplication>> Build() {
    // Has to be done for all buffers before the first symbol, as AddSymbols looks for their blobs.
    for (const PipelineBuffer* buffer : pipeline_.buffers()) {
      RETURN_IF_ERROR(AddDataBlobs(*buffer));
    }
    for (const PipelineStage* stage : pipeline_.compute_stages()) {
      RETURN_IF_ERROR(AddSymbols(*stage));
      // One program with this option is enough to set it for the whole application.
      if (stage->program()->IsOptionSet(kEmulate32bitIo)) {
        application_->set_emulate_32bit_io(true);
      }
    }
    // Gives the application away, so a builder can build just once.
    return std::move(application_);
  }

 private:
  // What lies in a line buffer comes with the images. Programs that have room
  // for as many entries, in memories of one type, share a blob.
  util::Status AddDataBlobs(const PipelineBuffer& buffer) {
    switch (buffer.kind()) {
      case PipelineBuffer::LUT:
      case PipelineBuffer::CONSTANTS:
      case PipelineBuffer::BLOCK_CONSTANTS:
        break;
      default:
        return util::OkStatus();
    }
    // What a program computes is not known beforehand, so only data that a transfer brings gets a
    // blob.
    if (!buffer.GetUniqueWriter()->IsDmaStage() || buffer.HasMappedIpuNode()) {
      return util::OkStatus();
    }
    // Begins empty for each buffer, so different buffers never share a blob. Two readers with a
    // last index of 255 in the same type of memory do; one with 127 gets its own.
    std::map<std::pair<int64_t, IpuMemoryType>, DataBlob*> blobs;
    for (const PipelineStage* reader : buffer.readers()) {
      const ProgramBuffer& program_buffer = buffer.GetProgramBuffer(reader);
      RETURN_IF_ERROR(CheckFirstIndex(buffer, program_buffer));
      const IpuMemoryLocation location =
          LocationOf(program_buffer, buffer.kind(),
                     *CHECK_NOTNULL(reader->GetMappedIpuNode()), ipu_.stp_desc);
      // A new key starts out as null. Being a reference, it keeps the blob made below for the next
      // reader with the same key.
      DataBlob*& blob =
          blobs[{program_buffer.max_z, location.memory_identifier.type}];
      if (blob == nullptr) {
        ASSIGN_OR_RETURN(std::unique_ptr<DataBlob> new_blob,
                         MakeDataBlob(buffer, program_buffer, ipu_.stp_desc));
        blob = application_->AddDataBlob(std::move(new_blob));
      }
      // Also done for a blob that is shared: it then has one location per reader.
      RETURN_IF_ERROR(blob->AddIpuLocation(location));
      blobs_[{&buffer, reader}] = blob;
    }
    for (const auto& [key, blob] : blobs) {
      VLOG(2) << "Adding data blob: " << *blob;
    }
    return util::OkStatus();
  }

  // Sorts the symbols of a program into three groups: buffers, externals that lie in an entry of a
  // buffer, and other externals, which are scalars. Names that instructions use without such a
  // symbol are added as scalars at the end.
  util::Status AddSymbols(const PipelineStage& stage) {
    std::set<std::string> scalars;
    for (const auto& [name, symbol] :
         stage.program()->symbol_table().symbols()) {
      if (symbol.kind == SYMBOL_BUFFER) {
        DataBlob* const blob = FindDataBlob(stage, name);
        // Not every buffer has a blob: images, for instance, have none.
        if (blob == nullptr) continue;
        RETURN_IF_ERROR(blob->AddParameter(name, 0));
        RETURN_IF_ERROR(AddInfo(name, /*early=*/false, /*scalar=*/true));
      } else if (symbol.kind == SYMBOL_EXTERNAL && symbol.store_in_buffer) {
        // Told apart from a missing blob, so that the error says whether the stage lacks the
        // buffer or the buffer lacks its data.
        if (stage.FindInputBufferByName(symbol.buffer_name) == nullptr) {
          return util::MakeInvalidArgumentStatus()
                 << "Stage does not have input buffer with program buffer "
                    "name: "
                 << symbol.buffer_name;
        }
        DataBlob* const blob = FindDataBlob(stage, symbol.buffer_name);
        if (blob == nullptr) {
          return util::MakeInvalidArgumentStatus()
                 << "Data blob doesn't exist for buffer " << name;
        }
        // The index is that of the symbol's entry, whereas a buffer as a whole is bound to entry 0
        // above.
        RETURN_IF_ERROR(blob->AddParameter(name, symbol.buffer_index));
        RETURN_IF_ERROR(AddInfo(name, /*early=*/true, /*scalar=*/false));
      } else if (symbol.kind == SYMBOL_EXTERNAL) {
        scalars.insert(name);
      }
    }
    for (const std::string& name : scalars) {
      RETURN_IF_ERROR(AddInfo(name, /*early=*/true, /*scalar=*/true));
    }
    std::vector<std::string> used;
    for (const Instruction* instruction : stage.program()->instructions()) {
      CollectSymbols(*instruction, &used);
    }
    // Comes after the table, whose entries say more. A name that has one already, be it from
    // there, from an earlier program or from a previous use in this list, keeps it.
    for (const std::string& name : used) {
      if (application_->FindParameterInfo(name) != nullptr) continue;
      RETURN_IF_ERROR(AddInfo(name, /*early=*/true, /*scalar=*/true));
    }
    return util::OkStatus();
  }

  DataBlob* FindDataBlob(const PipelineStage& stage,
                         const std::string& buffer_name) const {
    // If the stage has no such input, the key holds a null buffer. That is never stored, so the
    // result is null as well.
    const auto blob =
        blobs_.find({stage.FindInputBufferByName(buffer_name), &stage});
    return blob == blobs_.end() ? nullptr : blob->second;
  }

  util::Status AddInfo(const std::string& name, bool early, bool scalar) {
    const ParameterInfo info = {kProgramParameter, early, scalar, 0};
    // Programs share one entry per name, so they have to agree on it. The error shows both
    // versions.
    if (application_->AddParameterInfo(name, info)) return util::OkStatus();
    return util::MakeInvalidArgumentStatus()
           << "Programs expect different things of " << name << ": " << info
           << " and " << *application_->FindParameterInfo(name);
  }

  const Pipeline& pipeline_;
  const IpuDescription& ipu_;
  std::unique_ptr<CompiledApplication> application_;
  // The application owns the blobs; these pointers are for looking them up while it is built.
  std::map<std::pair<const PipelineBuffer*, const PipelineStage*>, DataBlob*>
      blobs_;
};

}  // namespace

// All stages that read constants must be mapped before this is called: one without a processor
// ends the process, while errors in the programs come back as a status.
util::StatusOr<std::unique_ptr<CompiledApplication>> BuildCompiledApplication(
    const Pipeline& pipeline, const IpuDescription& ipu) {
  return Builder(pipeline, ipu).Build();
}

}  // namespace korvane::mapping
