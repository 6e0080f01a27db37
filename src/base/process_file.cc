/*
 * Turns a path pattern and a process number into a path, opens it and reads up to a limit; failing
 * to open is reported to the caller, while a path that is too long ends the process.
 */
#include "base/process_file.h"

#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <memory>

#include "absl/strings/match.h"
#include "base/check.h"
#include "base/vlog.h"

std::string& FLAGS_procfs_prefix = *new std::string;

void FormatProcPath(const char* spec, pid_t pid, char* buf, int buf_size) {
  if (pid == 0) pid = getpid();
  if (!FLAGS_procfs_prefix.empty() && absl::StartsWith(spec, "/proc")) {
    // snprintf returns the length without the final NUL, so a result equal to buf_size is already
    // cut. A spec that names the process once ignores the second pid.
    CHECK(snprintf(buf, buf_size, (FLAGS_procfs_prefix + spec).c_str(), pid,
                   pid) < buf_size);
  } else {
    CHECK(snprintf(buf, buf_size, spec, pid, pid) < buf_size);
  }
}

FILE* OpenProcFile(const char* spec, const char* path, bool log_errors) {
  FILE* const file = fopen(path, "r");
  if (file == nullptr && log_errors) {
    VLOG(2) << spec << ": Error opening file " << path
            << " for reading: " << strerror(errno);
  }
  return file;
}

ssize_t ReadProcFile(const char* spec, pid_t pid, size_t max_size,
                     std::string* output) {
  CHECK(output != nullptr);
  char path[4096];
  FormatProcPath(spec, pid, path, sizeof(path));
  const std::unique_ptr<FILE, int (*)(FILE*)> file(
      OpenProcFile(spec, path, true), &fclose);
  output->clear();
  if (file == nullptr) return -1;

  output->resize(max_size);
  size_t size = 0;
  // fread may return fewer bytes than asked for. 0 means the end or an error, and either way what
  // was read so far is kept.
  while (size < max_size) {
    const size_t read = fread(&(*output)[size], 1, max_size - size, file.get());
    if (read == 0) break;
    size += read;
  }
  output->resize(size);
  return size;
}
