/*
 * Reads the maps file of a process line by line and writes where its code lies. Next asks NextLine
 * for lines, which are cut in place out of a fixed buffer that Refill tops up, and ParseMapping
 * points file_name into that same buffer. DumpMemoryMap filters the mappings and shortens their
 * names.
 */
#include "base/memory_map.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <string>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "base/process_file.h"

bool FLAGS_print_all_mappings = false;

namespace {

// The low 8 bits of minor stay at the bottom, major starts at bit 8 and the rest of minor at bit
// 20: 0x103:0x102 gives 0x110302.
uint32_t EncodeDevice(uint32_t major, uint32_t minor) {
  return (minor & 0xff) | (major << 8) | ((minor & ~0xffu) << 12);
}

bool ParseMapping(char* line, ProcMapsIterator::Mapping* mapping) {
  unsigned major, minor;
  int name_position = 0;
  // %n is not counted, hence 7. The space before it skips the padding, so the name starts at
  // name_position and may hold spaces itself. Without a name, that position is the final zero.
  if (sscanf(line, "%llx-%llx %4s %llx %x:%x %lld %n", &mapping->start,
             &mapping->end, mapping->permissions, &mapping->offset, &major,
             &minor, &mapping->inode, &name_position) != 7) {
    return false;
  }
  mapping->device = EncodeDevice(major, minor);
  mapping->file_name = line + name_position;
  return true;
}

// The slash that ends a build directory, or null.
const char* FindBuildDirectoryEnd(const char* file_name) {
  for (const char* const marker : {"-dbg/", "-opt/"}) {
    // "/out/arm-opt/lib/a.so" gives the slash before "lib".
    const char* const found = strstr(file_name, marker);
    if (found != nullptr) return found + strlen(marker) - 1;
  }
  return nullptr;
}

bool HoldsCode(const ProcMapsIterator::Mapping& mapping) {
  return mapping.permissions[2] == 'x' && mapping.file_name[0] != '\0';
}

}  // namespace

ProcMapsIterator::ProcMapsIterator(pid_t pid) {
  // The path borrows buffer_, while line_ and data_end_ still mark it as empty.
  FormatProcPath("/proc/%d/task/%d/maps", pid, buffer_, sizeof(buffer_));
  do {
    file_ = open(buffer_, O_RDONLY | O_CLOEXEC);
  } while (file_ < 0 && errno == EINTR);
}

ProcMapsIterator::~ProcMapsIterator() {
  if (is_open()) close(file_);
}

bool ProcMapsIterator::Next(Mapping* mapping) {
  while (char* const line = NextLine()) {
    if (ParseMapping(line, mapping)) return true;
  }
  return false;
}

// A line too long for the buffer arrives in pieces, of which at most the first
// is a mapping.
char* ProcMapsIterator::NextLine() {
  char* end = static_cast<char*>(memchr(line_, '\n', data_end_ - line_));
  if (end == nullptr) {
    Refill();
    if (line_ == data_end_) return nullptr;
    end = static_cast<char*>(memchr(line_, '\n', data_end_ - line_));
    // At the end of the file, or with a full buffer, the line ends at data_end_, where the byte
    // kept free by Refill takes the zero.
    if (end == nullptr) end = data_end_;
  }
  char* const line = line_;
  line_ = end < data_end_ ? end + 1 : data_end_;
  *end = '\0';
  return line;
}

// Moves the unread rest to the front, which may overwrite the line handed out last.
void ProcMapsIterator::Refill() {
  const size_t rest = data_end_ - line_;
  memmove(buffer_, line_, rest);
  line_ = buffer_;
  data_end_ = buffer_ + rest;
  char* const buffer_end = buffer_ + sizeof(buffer_) - 1;
  while (is_open() && data_end_ < buffer_end) {
    const ssize_t size = read(file_, data_end_, buffer_end - data_end_);
    if (size < 0 && errno == EINTR) continue;
    if (size <= 0) break;
    data_end_ += size;
  }
}

void DumpMemoryMap(DebugWriter writer, void* argument) {
  ProcMapsIterator maps(0);
  if (!maps.is_open()) return;
  writer("--- Memory map: ---\n", argument);

  std::string build_directory;
  ProcMapsIterator::Mapping mapping;
  while (maps.Next(&mapping)) {
    if (!FLAGS_print_all_mappings && !HoldsCode(mapping)) continue;
    const char* root = "";
    const char* name = mapping.file_name;
    if (const char* const end = FindBuildDirectoryEnd(name)) {
      // The directory is written again only when it differs from the last one.
      if (build_directory != std::string(name, end)) {
        build_directory.assign(name, end);
        writer(absl::StrCat("  build=", build_directory, "\n").c_str(),
               argument);
      }
      root = "$build";
      name = end;
    }
    std::string line = absl::StrFormat("  %08x-%08x: %s%s", mapping.start,
                                       mapping.end, root, name);
    if (mapping.offset != 0) {
      absl::StrAppendFormat(&line, " (@%x)", mapping.offset);
    }
    writer((line + "\n").c_str(), argument);
  }
}
