#ifndef KORVANE_COMPILER_MAPPING_COMPILED_APPLICATION_H_
#define KORVANE_COMPILER_MAPPING_COMPILED_APPLICATION_H_

#include <cstdint>
#include <map>
#include <memory>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/base/ipu_memory.h"
#include "korvane/compiler/mapping/data_blob.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::mapping {

// What a program expects of a parameter.
struct ParameterInfo {
  int32_t type = 0;
  bool early = false;
  bool scalar = false;
  int32_t size = 0;
};

bool operator==(const ParameterInfo& a, const ParameterInfo& b);
std::ostream& operator<<(std::ostream& stream, const ParameterInfo& info);

// All data that the processors need besides their programs before they can run
// a compiled graph. Whoever shares it between threads lets one at a time work
// with it.
class CompiledApplication {
 public:
  explicit CompiledApplication(ProgramType program_type)
      : program_type_(program_type) {}

  // With copies of all blobs, for somebody who fills them differently.
  std::unique_ptr<CompiledApplication> Clone() const;

  ProgramType program_type() const { return program_type_; }

  // Whether programs get every 32-bit value as two of 16 bits.
  bool emulate_32bit_io() const { return emulate_32bit_io_; }
  void set_emulate_32bit_io(bool emulate) { emulate_32bit_io_ = emulate; }

  // In the order in which they were added; a blob's id is its position.
  const std::vector<std::unique_ptr<DataBlob>>& data_blobs() const {
    return data_blobs_;
  }
  // The blob's locations must be complete.
  DataBlob* AddDataBlob(std::unique_ptr<DataBlob> blob);

  std::vector<DataBlob*> GetDataBlobsWithParameter(std::string_view name) const;
  // The first blob on that node with that parameter, or null.
  DataBlob* FindDataBlob(const common::hardware::IpuNodeIdentifier& node,
                         std::string_view name) const;

  // Null if the name is unknown.
  const ParameterInfo* FindParameterInfo(const std::string& name) const;
  // False, changing nothing, if the name is known with other properties.
  [[nodiscard]] bool AddParameterInfo(const std::string& name,
                                      const ParameterInfo& info);

  // Tables of programs that turn out to be of no use. Hosts may go on giving
  // them.
  void AddUnneededTable(const std::string& name) {
    parameter_infos_.emplace(name, ParameterInfo());
  }
  std::vector<std::string> GetUnneededTables() const;

  // Which blobs an upload writes into which memories.
  struct Index {
    struct ScalarData {
      const DataBlob* blob;
      common::hardware::IpuMemoryLocation location;
    };
    // By stencil processor, in the order of their offsets.
    std::map<int32_t, std::vector<ScalarData>> scalar_data;
    std::vector<const DataBlob*> vector_data;
  };
  // Stays valid until a blob is added.
  const Index& GetIndex();

 private:
  void BuildIndex();

  const ProgramType program_type_;
  bool emulate_32bit_io_ = false;
  std::vector<std::unique_ptr<DataBlob>> data_blobs_;
  std::map<std::string, ParameterInfo> parameter_infos_;
  Index index_;
  bool index_is_valid_ = false;
};

std::ostream& operator<<(std::ostream& stream,
                         const CompiledApplication& application);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_COMPILED_APPLICATION_H_
