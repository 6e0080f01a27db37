#ifndef BASE_MEMORY_MAP_H_
#define BASE_MEMORY_MAP_H_

#include <sys/types.h>

#include <cstdint>

#include "base/stack_trace.h"

// The files that a process has mapped into its memory, one after the other:
//
//   ProcMapsIterator maps(0);  // This process.
//   ProcMapsIterator::Mapping mapping;
//   while (maps.Next(&mapping)) ...
//
// Serves one thread at a time and uses no heap.
class ProcMapsIterator {
 public:
  struct Mapping {
    unsigned long long start, end;
    char permissions[5];  // "r-xp"
    unsigned long long offset;
    uint32_t device;  // As the kernel encodes it.
    long long inode;
    const char* file_name;  // Empty if none; valid until the next call.
  };

  explicit ProcMapsIterator(pid_t pid);
  ProcMapsIterator(const ProcMapsIterator&) = delete;
  ProcMapsIterator& operator=(const ProcMapsIterator&) = delete;
  ~ProcMapsIterator();

  bool is_open() const { return file_ >= 0; }

  // False after the last mapping, and at once if the maps cannot be read. Lines
  // that are no mappings are skipped.
  bool Next(Mapping* mapping);

 private:
  char* NextLine();
  void Refill();

  int file_;
  char buffer_[5120 + 1];  // One more for the end of the last line.
  char* line_ = buffer_;
  char* data_end_ = buffer_;
};

// Also write mappings that hold no code.
extern bool FLAGS_print_all_mappings;

// Writes where this process has mapped code, which turns the addresses of a
// stack trace into places in files. Names below a build directory are
// shortened.
void DumpMemoryMap(DebugWriter writer, void* argument);

#endif  // BASE_MEMORY_MAP_H_
