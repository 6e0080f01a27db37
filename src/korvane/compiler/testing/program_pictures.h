#ifndef KORVANE_COMPILER_TESTING_PROGRAM_PICTURES_H_
#define KORVANE_COMPILER_TESTING_PROGRAM_PICTURES_H_

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <tuple>

#include "korvane/compiler/representation/program.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {

// The value of each element. For tables, z counts their entries; for block
// constants, x and y are the lane.
using Picture = std::function<int64_t(int64_t x, int64_t y, int64_t z)>;

using Element = std::tuple<int64_t, int64_t, int64_t>;  // z, y, x
using Elements = std::map<Element, int64_t>;

// Lets a processor find pictures in its memories: as the program declares its
// buffers, and where these have addresses, also there.
class ProgramPictures {
 public:
  // By buffer. All must outlive it.
  ProgramPictures(const std::map<std::string, Picture>& pictures,
                  const Program& program, LaneProcessor* processor);
  ProgramPictures(const ProgramPictures&) = delete;
  ProgramPictures& operator=(const ProgramPictures&) = delete;

  // Takes what the program has stored at the processor's position for outputs
  // that live in the lanes.
  void CollectPrivateOutputs();
  // All that the program has written, by buffer.
  std::map<std::string, Elements> Written() const;

 private:
  void Supply(DataMemory memory, SparseMemory::Source source);
  void ConnectImages(DataMemory memory);

  const ProgramBuffer* FindBuffer(DataMemory memory, int64_t index) const;
  int64_t ComponentAt(const ProgramBuffer& buffer, int64_t index) const;
  bool IsAccumulated(const ProgramBuffer& buffer) const;
  std::optional<int64_t> Read(const ProgramBuffer& buffer, int64_t x, int64_t y,
                              int64_t z) const;

  // Once buffers have addresses.
  const ProgramBuffer* FindBufferAt(int64_t address, bool is_scalar) const;
  std::optional<int64_t> ReadScalarMemory(int64_t address) const;
  std::optional<int64_t> ReadVectorMemory(
      const SparseMemory::Place& place) const;
  std::optional<int64_t> ReadTable(const ProgramBuffer& table, int64_t word,
                                   int32_t lane_x, int32_t lane_y) const;
  Element ElementOf(const ProgramBuffer& buffer,
                    const SparseMemory::Place& place) const;

  const std::map<std::string, Picture>& pictures_;
  const Program& program_;
  LaneProcessor* const processor_;
  std::map<std::string, Elements> private_outputs_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_PROGRAM_PICTURES_H_
