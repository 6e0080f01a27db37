#include "korvane/compiler/representation/program_symbol_table.h"

#include <algorithm>

#include "base/check.h"
#include "base/text_stream.h"

namespace korvane {
namespace {

using common::software::DataType;

const char* ExternalTypeText(DataType type) {
  switch (type) {
    case common::software::DATA_TYPE_INT8:
      return "INT 8";
    case common::software::DATA_TYPE_INT16:
      return "INT 16";
    case common::software::DATA_TYPE_INT32:
      return "INT 32";
    case common::software::DATA_TYPE_UINT8:
      return "UINT 8";
    case common::software::DATA_TYPE_UINT16:
      return "UINT 16";
    case common::software::DATA_TYPE_UINT32:
      return "UINT 32";
    case common::software::DATA_TYPE_FLOAT16:
      return "FLOAT 16";
    case common::software::DATA_TYPE_FLOAT32:
      return "FLOAT 32";
    case common::software::DATA_TYPE_UNKNOWN:
      break;
  }
  LOG(FATAL) << "Unreachable code " << static_cast<int32_t>(type);
  return "";
}

}  // namespace

bool operator==(const SymbolInfo& a, const SymbolInfo& b) {
  return a.name == b.name && a.kind == b.kind && a.value == b.value &&
         a.store_in_buffer == b.store_in_buffer &&
         a.buffer_name == b.buffer_name && a.buffer_index == b.buffer_index;
}

void ProgramSymbolTable::AddSymbol(const SymbolInfo& symbol) {
  const auto [found, added] = symbols_.emplace(symbol.name, symbol);
  if (added) return;
  const SymbolInfo& old_symbol = found->second;
  CHECK_EQ(old_symbol.kind, symbol.kind)
      << "Conflicting symbol kind for " << symbol.name;
  CHECK_EQ(old_symbol.value, symbol.value)
      << "Conflicting symbol value for " << symbol.name;
  CHECK_EQ(old_symbol.store_in_buffer, symbol.store_in_buffer)
      << "Conflicting symbol property(store_in_buffer) for " << symbol.name;
}

void ProgramSymbolTable::AddLabel(std::string_view name, int32_t value) {
  SymbolInfo symbol;
  symbol.name = name;
  symbol.kind = SYMBOL_LABEL;
  symbol.value = value;
  AddSymbol(symbol);
}

void ProgramSymbolTable::AddBufferSymbol(std::string_view name, int32_t index) {
  SymbolInfo symbol;
  symbol.name = name;
  symbol.kind = SYMBOL_BUFFER;
  symbol.value = index;
  AddSymbol(symbol);
}

void ProgramSymbolTable::RemoveSymbol(std::string_view name) {
  const auto found = symbols_.find(name);
  if (found != symbols_.end()) symbols_.erase(found);
}

bool ProgramSymbolTable::HasSymbol(std::string_view name) const {
  return symbols_.find(name) != symbols_.end();
}

const SymbolInfo& ProgramSymbolTable::GetSymbol(std::string_view name) const {
  CHECK(HasSymbol(name)) << "Unknown symbol: " << name;
  return symbols_.find(name)->second;
}

int64_t ProgramSymbolTable::GetSymbolValue(std::string_view name) const {
  CHECK(!IsLateBoundSymbol(name))
      << "Cannot look up late bound symbol: " << name;
  return GetSymbol(name).value;
}

bool ProgramSymbolTable::IsLateBoundSymbol(std::string_view name) const {
  return GetSymbol(name).store_in_buffer;
}

void ProgramSymbolTable::SetSymbolValue(std::string_view name, int64_t value) {
  Find(name).value = value;
}

void ProgramSymbolTable::SetSymbolBuffer(std::string_view name,
                                         std::string_view buffer_name,
                                         int32_t buffer_index) {
  SymbolInfo& symbol = Find(name);
  CHECK(symbol.store_in_buffer) << name;
  if (buffer_name == SymbolInfo::kNoBuffer) {
    CHECK_EQ(buffer_index, SymbolInfo::kInvalidBufferIndex) << name;
    return;
  }
  symbol.buffer_name = buffer_name;
  symbol.buffer_index = buffer_index;
}

void ProgramSymbolTable::SetExternalType(std::string_view name, DataType type) {
  CheckIsNoLabel(name);
  const bool added = external_types_.emplace(name, type).second;
  CHECK(added) << "Second external type for " << name;
}

DataType ProgramSymbolTable::GetExternalType(std::string_view name) const {
  CheckIsNoLabel(name);
  const auto found = external_types_.find(name);
  return found == external_types_.end() ? common::software::DATA_TYPE_UNKNOWN
                                        : found->second;
}

bool ProgramSymbolTable::HasSameExternalTypes(
    const ProgramSymbolTable& other) const {
  return std::all_of(external_types_.begin(), external_types_.end(),
                     [&other](const auto& typed) {
                       const auto found =
                           other.external_types_.find(typed.first);
                       return found == other.external_types_.end() ||
                              found->second == typed.second;
                     });
}

void ProgramSymbolTable::SetPartition(std::string_view name,
                                      base::PartitionParameters parameters) {
  CheckIsNoLabel(name);
  partitions_[std::string(name)].parameters = parameters;
}

void ProgramSymbolTable::SetPartitionMinimumSize(std::string_view name,
                                                 int32_t size) {
  CheckIsNoLabel(name);
  partitions_[std::string(name)].minimum_size = size;
}

PartitionRecord ProgramSymbolTable::GetPartition(std::string_view name) const {
  CheckIsNoLabel(name);
  for (; !name.empty(); name.remove_suffix(1)) {
    const auto found = partitions_.find(name);
    if (found != partitions_.end()) return found->second;
  }
  return {};
}

void ProgramSymbolTable::Merge(const ProgramSymbolTable& other) {
  for (const auto& [name, symbol] : other.symbols_) {
    if (symbol.kind != SYMBOL_EXTERNAL) continue;
    CHECK(!symbol.IsAllocatedInBuffer()) << name;
    AddSymbol(symbol);
  }
  for (const auto& [name, type] : other.external_types_) {
    const auto [mine, added] = external_types_.emplace(name, type);
    CHECK_EQ(mine->second, type) << " for symbol " << name;
  }
  partitions_.insert(other.partitions_.begin(), other.partitions_.end());
}

std::string ProgramSymbolTable::ToString() const {
  base::TextStream text;
  for (const auto& [name, symbol] : symbols_) {
    if (symbol.kind != SYMBOL_EXTERNAL) continue;
    text << ".set " << name << "=" << symbol.value;
    if (symbol.store_in_buffer) {
      text << " " << symbol.buffer_name << "[" << symbol.buffer_index << "]";
    }
    text << "\n";
  }
  for (const auto& [name, type] : external_types_) {
    text << ".external_type " << name << " " << ExternalTypeText(type) << "\n";
  }
  for (const auto& [name, partition] : partitions_) {
    text << ".partition " << name << " /" << partition.parameters.partitions()
         << "," << partition.parameters.granularity() << "\n";
    if (partition.minimum_size >= 1) {
      text << ".partition_minimum_size " << name << " "
           << partition.minimum_size << "\n";
    }
  }
  return text.str();
}

SymbolInfo& ProgramSymbolTable::Find(std::string_view name) {
  const auto found = symbols_.find(name);
  CHECK(found != symbols_.end()) << "Unknown symbol: " << name;
  return found->second;
}

void ProgramSymbolTable::CheckIsNoLabel(std::string_view name) const {
  const auto found = symbols_.find(name);
  CHECK(found == symbols_.end() || found->second.kind != SYMBOL_LABEL) << name;
}

}  // namespace korvane
