#ifndef BASE_PROCESS_FILE_H_
#define BASE_PROCESS_FILE_H_

#include <sys/types.h>

#include <cstddef>
#include <cstdio>
#include <string>

// What the kernel tells about a process in files below "/proc":
//
//   std::string status;
//   if (ReadProcFile("/proc/%d/status", 0, 4096, &status) < 0) ...
//
// In all functions the process 0 is this one.

// Put in front of "/proc", to read the files of another machine's image.
extern std::string& FLAGS_procfs_prefix;

// Formats a path that may name the process up to twice. One that does not fit
// the buffer ends the process.
void FormatProcPath(const char* spec, pid_t pid, char* buf, int buf_size);

// Null on failure. `spec` names the file in a verbose message.
FILE* OpenProcFile(const char* spec, const char* path, bool log_errors);

// Reads at most `max_size` bytes and returns their number, or -1 and an empty
// `output` if there is no such file.
ssize_t ReadProcFile(const char* spec, pid_t pid, size_t max_size,
                     std::string* output);

#endif  // BASE_PROCESS_FILE_H_
