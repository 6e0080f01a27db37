#ifndef BASE_FLAGS_H_
#define BASE_FLAGS_H_

#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/string_view.h"
#include "absl/synchronization/mutex.h"

// Named settings of the process, which option strings can change:
//
//   DEFINE_FLAG(int32_t, job_execute_loop_count, 1, "How often to run a job.");
//   ...
//   for (int i = FlagValue(FLAGS_job_execute_loop_count); i > 0; --i) Run();
//
// The registry is Abseil's, so flags made with ABSL_FLAG take part in
// everything here except validation.

// For bool, int32_t, int64_t, uint64_t, double and std::string.
#define DEFINE_FLAG(type, name, value, help)                                  \
  type FLAGS_##name = value;                                                  \
  static type FLAGS_default_##name = value;                                   \
  [[maybe_unused]] static const bool FLAGS_registered_##name =                \
      (DefineFlag(#name, base_flags::TypeName(&FLAGS_##name), help, __FILE__, \
                  &FLAGS_##name, &FLAGS_default_##name),                      \
       true)
#define DECLARE_FLAG(type, name) extern type FLAGS_##name

// Adds a flag for the rest of the process. The type is "bool", "int32",
// "int64", "uint64", "double" or "string", whatever namespace stands before it,
// and says what the storages hold. A flag of another type can be named but not
// set.
void DefineFlag(const char* name, absl::string_view type, const char* help,
                const char* file, void* current_value, void* default_value);

// Applies "--name=value", "--name value", "--bool_name" and "--nobool_name" and
// moves them in front of the other arguments. Returns the index of the first of
// those. With remove_flags the caller's array then begins behind the flags,
// with the program's name. "--" ends the flags.
//
// An argument in error ends the process with status 1, after all errors are
// shown.
int ParseFlagArguments(int* argc, char*** argv, bool remove_flags);

enum FlagSettingMode {
  kSetFlag,         // Changes the value.
  kSetFlagIfUnset,  // Changes it unless that has been done before.
  kSetFlagDefault,  // Changes the default, and the value as long as it is that.
};

// Returns "<name> set to <value>\n", or an empty text after an error, which
// standard error shows.
std::string SetFlagFromText(absl::string_view name, absl::string_view text,
                            FlagSettingMode mode);

namespace base_flags {

inline const char* TypeName(const bool*) { return "bool"; }
inline const char* TypeName(const int32_t*) { return "int32"; }
inline const char* TypeName(const int64_t*) { return "int64"; }
inline const char* TypeName(const uint64_t*) { return "uint64"; }
inline const char* TypeName(const double*) { return "double"; }
inline const char* TypeName(const std::string*) { return "string"; }

absl::Mutex& ValuesMutex();  // Guards the storages of all flags.

bool RegisterValidateFunction(const void* value, void (*validate)());

}  // namespace base_flags

// A flag's value, safe while another thread sets flags.
template <typename T>
T FlagValue(const T& storage) {
  absl::MutexLock lock(&base_flags::ValuesMutex());
  return storage;
}

// Has new values of a flag approved. Says false, and logs why, when no flag has
// this storage or it has another function already.
template <typename T>
bool RegisterValidateFunction(const T* value, bool (*validate)(const T&)) {
  return base_flags::RegisterValidateFunction(
      value, reinterpret_cast<void (*)()>(validate));
}

// What the process was started with, as its first parse found it.
struct ProgramInvocation {
  std::string name = "UNKNOWN";
  std::vector<std::string> arguments;  // With the name.
  std::string command_line;  // All arguments, with blanks between them.
  uint32_t checksum = 0;     // The sum of that line's bytes.
};
ProgramInvocation GetProgramInvocation();
std::string ProgramShortName();  // Without folders.
std::string ProgramUsageText();

#endif  // BASE_FLAGS_H_
