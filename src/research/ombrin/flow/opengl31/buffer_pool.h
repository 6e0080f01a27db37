#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_BUFFER_POOL_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_BUFFER_POOL_H_

#include <cstddef>
#include <cstdint>
#include <vector>

namespace research::ombrin::flow::opengl {

// A program's need of an intermediate buffer.
struct BufferRef {
  uint32_t binding;
  uint32_t id;
  size_t size_in_bytes;
};

// Lets buffers share memory if no program comes between the first and the last
// use of both. Takes the needs of all programs in the order in which these run.
// Replaces each id by the index of a shared buffer and returns the sizes of
// these in bytes.
std::vector<size_t> ShareBuffers(std::vector<std::vector<BufferRef>>* programs);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_BUFFER_POOL_H_
