#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_SYMBOL_TABLE_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_SYMBOL_TABLE_H_

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "korvane/base/data_type.h"
#include "korvane/base/partition_parameters.h"

namespace korvane {

enum SymbolKind : int32_t {
  SYMBOL_LABEL = 0,     // The address of an instruction.
  SYMBOL_BUFFER = 1,    // The place of a buffer in the program's table.
  SYMBOL_EXTERNAL = 2,  // What the host or the compiled application provides.
};

struct SymbolInfo {
  static constexpr char kNoBuffer[] = "null";
  static constexpr int32_t kInvalidBufferIndex = -1;

  bool IsAllocatedInBuffer() const { return buffer_name != kNoBuffer; }

  std::string name;
  SymbolKind kind = SYMBOL_EXTERNAL;
  int64_t value = 0;
  bool is_float = false;  // The value is the bits of one, from a text.
  // Late bound: the program reads the value from a buffer when it runs.
  bool store_in_buffer = false;
  std::string buffer_name = kNoBuffer;
  int32_t buffer_index = kInvalidBufferIndex;
};

bool operator==(const SymbolInfo& a, const SymbolInfo& b);

struct PartitionRecord {
  base::PartitionParameters parameters;
  int32_t minimum_size = 0;
};

// The names that a program's code refers to, with their values. Buffers and
// external symbols may also have an element type and a layout in memory; these
// may be told before the symbol itself, and outlive it.
//
// Passes use the functions of Program, which also know the program's buffers.
class ProgramSymbolTable {
 public:
  // A second definition must not say anything else. What the first one said of
  // its buffer stays.
  void AddSymbol(const SymbolInfo& symbol);
  void AddLabel(std::string_view name, int32_t value);
  void AddBufferSymbol(std::string_view name, int32_t index);
  void RemoveSymbol(std::string_view name);

  bool HasSymbol(std::string_view name) const;
  // These need the symbol; its value also that it is not late bound.
  const SymbolInfo& GetSymbol(std::string_view name) const;
  int64_t GetSymbolValue(std::string_view name) const;
  bool IsLateBoundSymbol(std::string_view name) const;
  void SetSymbolValue(std::string_view name, int64_t value);
  // Where a late-bound symbol's value lives.
  void SetSymbolBuffer(std::string_view name, std::string_view buffer_name,
                       int32_t buffer_index);

  // A name's type is told once.
  void SetExternalType(std::string_view name, common::software::DataType type);
  // DATA_TYPE_UNKNOWN if nobody has told it.
  common::software::DataType GetExternalType(std::string_view name) const;
  // Whether each name whose type both tables know has the same one in both.
  bool HasSameExternalTypes(const ProgramSymbolTable& other) const;

  void SetPartition(std::string_view name,
                    base::PartitionParameters parameters);
  void SetPartitionMinimumSize(std::string_view name, int32_t size);
  // The record of the longest name that the given one begins with.
  PartitionRecord GetPartition(std::string_view name) const;

  const std::map<std::string, SymbolInfo, std::less<>>& symbols() const {
    return symbols_;
  }

  // Adds the external symbols of another program, which must not live in a
  // buffer, the element types, which must be the same, and layouts.
  void Merge(const ProgramSymbolTable& other);

  // The lines ".set", ".external_type", ".partition" and
  // ".partition_minimum_size".
  std::string ToString() const;

 private:
  SymbolInfo& Find(std::string_view name);
  void CheckIsNoLabel(std::string_view name) const;

  std::map<std::string, SymbolInfo, std::less<>> symbols_;
  std::map<std::string, common::software::DataType, std::less<>>
      external_types_;
  std::map<std::string, PartitionRecord, std::less<>> partitions_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_SYMBOL_TABLE_H_
