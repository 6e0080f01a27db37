/*
 * Keeps command line flags whose values live in variables of other units, and sets them from
 * program arguments or from text. DefineFlag wraps such variables in a StoredFlag and enters it in
 * Abseil's registry, for lookup by name, and in a list of its own, for lookup by address.
 * ParseFlagArguments and SetFlagFromText both go through SetFlag, which ends in the flag's
 * ParseFrom. ValuesMutex guards values and validators; separate mutexes guard the list and the
 * record of the program's arguments. Parsing collects its errors and then ends the process, while
 * SetFlagFromText only reports them.
 */
#include "base/flags.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <memory>
#include <new>
#include <optional>
#include <vector>

#include "absl/base/internal/fast_type_id.h"
#include "absl/base/thread_annotations.h"
#include "absl/flags/commandlineflag.h"
#include "absl/flags/flag.h"
#include "absl/flags/internal/flag.h"
#include "absl/flags/internal/private_handle_accessor.h"
#include "absl/flags/internal/registry.h"
#include "absl/flags/marshalling.h"
#include "absl/flags/reflection.h"
#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "base/file_path.h"
#include "base/log.h"
#include "base/vlog.h"

// Old option strings may still hold it.
ABSL_RETIRED_FLAG(bool, tracer_debug_refcounts, false, "");

namespace base_flags {

// Made at the first call and never destroyed, so flags can be used from static initializers and
// destructors in whatever order these run.
absl::Mutex& ValuesMutex() {
  static absl::Mutex* const mutex = new absl::Mutex;
  return *mutex;
}

namespace {

using absl::flags_internal::PrivateHandleAccessor;
using absl::flags_internal::ValueSource;

std::string IllegalValue(absl::string_view text, absl::string_view type,
                         absl::string_view name, absl::string_view reason) {
  return absl::StrCat("illegal value '", text, "' specified for ", type,
                      " flag '", name, "'", reason.empty() ? "" : "; ", reason);
}

// A flag whose values lie in variables of the unit that defines it.
class StoredFlag : public absl::CommandLineFlag {
 public:
  StoredFlag(const char* name, absl::string_view type, const char* help,
             const char* file)
      : name_(name), type_(type), help_(help), file_(file) {}
  virtual ~StoredFlag() = default;

  const std::string& type() const { return type_; }
  virtual const void* storage() const = 0;
  virtual void (*validate_function() const)() = 0;
  virtual void set_validate_function(void (*function)()) = 0;

  absl::string_view Name() const override { return name_; }
  std::string Filename() const override { return file_; }
  std::string Help() const override { return help_; }

 private:
  // With no state to hand back, an absl::FlagSaver leaves these flags as they are.
  std::unique_ptr<absl::flags_internal::FlagStateInterface> SaveState()
      override {
    return nullptr;
  }
  void CheckDefaultValueParsingRoundtrip() const override {}

  const char* const name_;
  const std::string type_;
  const char* const help_;
  const char* const file_;
};

// Owns neither variable: both belong to the defining unit and must outlive the flag. The mutex is
// not reentrant, so no method here may call another that locks while it holds the lock itself.
template <typename T>
class TypedFlag final : public StoredFlag {
 public:
  TypedFlag(const char* name, absl::string_view type, const char* help,
            const char* file, void* current, void* default_value)
      : StoredFlag(name, type, help, file),
        current_(static_cast<T*>(current)),
        default_(static_cast<T*>(default_value)) {}

  const void* storage() const override { return current_; }
  void (*validate_function() const)() override {
    absl::MutexLock lock(&ValuesMutex());
    return reinterpret_cast<void (*)()>(validate_);
  }
  // Validators travel as void (*)() because callers do not know T. The function must really take a
  // const T& and return bool, since it is called as such after the cast back.
  void set_validate_function(void (*function)()) override {
    absl::MutexLock lock(&ValuesMutex());
    validate_ = reinterpret_cast<bool (*)(const T&)>(function);
  }

  std::string DefaultValue() const override {
    return absl::UnparseFlag(Copy(default_));
  }
  std::string CurrentValue() const override {
    return absl::UnparseFlag(Copy(current_));
  }

 private:
  // Copies under the lock, so that turning the value into text happens outside it.
  static T Copy(const T* value) {
    absl::MutexLock lock(&ValuesMutex());
    return *value;
  }

  bool ParseFrom(absl::string_view text,
                 absl::flags_internal::FlagSettingMode mode, ValueSource source,
                 std::string& error) override {
    T value{};
    // Parses into a local before locking: ParseValue takes the same mutex to fetch the validator,
    // and a bad text must leave the stored value untouched.
    if (!ParseValue(text, &value, &error)) return false;
    absl::MutexLock lock(&ValuesMutex());
    switch (mode) {
      case absl::flags_internal::SET_FLAG_IF_DEFAULT:
        // A value that was set before wins, and that still counts as success.
        if (modified_) return true;
        [[fallthrough]];
      case absl::flags_internal::SET_FLAGS_VALUE:
        *current_ = value;
        modified_ = true;
        // A later change from code clears the mark again.
        from_command_line_ = source == absl::flags_internal::kCommandLine;
        break;
      case absl::flags_internal::SET_FLAGS_DEFAULT:
        *default_ = value;
        // The current value follows the default until it is set for the first time. From 1 and 1,
        // a new default of 2 gives 2 and 2; after setting 5, a new default of 3 leaves the current
        // value at 5.
        if (!modified_) *current_ = value;
        break;
    }
    return true;
  }

  bool ParseValue(absl::string_view text, T* value, std::string* error) const {
    std::string reason;
    if (!absl::ParseFlag(text, value, &reason)) {
      *error = IllegalValue(text, type(), Name(), reason);
      return false;
    }
    const auto validate =
        reinterpret_cast<bool (*)(const T&)>(validate_function());
    // Runs without the lock, so a validator may read flags. Without a validator each text that
    // parses is accepted.
    if (validate != nullptr && !validate(*value)) {
      *error =
          absl::StrCat("failed validation of new value '",
                       absl::UnparseFlag(*value), "' for flag '", Name(), "'");
      return false;
    }
    return true;
  }

  // A dry run: parses and validates, but stores nothing.
  bool ValidateInputValue(absl::string_view text) const override {
    T value{};
    std::string error;
    return ParseValue(text, &value, &error);
  }

  // IsOfType compares this id, which lets the parser recognize booleans here just as among
  // Abseil's own flags.
  absl::flags_internal::FlagFastTypeId TypeId() const override {
    return absl::base_internal::FastTypeId<T>();
  }
  // The caller passes raw memory, so the value is constructed there rather than assigned.
  void Read(void* value) const override { new (value) T(Copy(current_)); }
  bool IsSpecifiedOnCommandLine() const override {
    absl::MutexLock lock(&ValuesMutex());
    return from_command_line_;
  }

  T* const current_ ABSL_PT_GUARDED_BY(ValuesMutex());
  T* const default_ ABSL_PT_GUARDED_BY(ValuesMutex());
  bool (*validate_)(const T&) ABSL_GUARDED_BY(ValuesMutex()) = nullptr;
  bool modified_ ABSL_GUARDED_BY(ValuesMutex()) = false;
  bool from_command_line_ ABSL_GUARDED_BY(ValuesMutex()) = false;
};

// Nobody knows how its values read, so it takes none.
class FlagOfUnknownType final : public StoredFlag {
 public:
  FlagOfUnknownType(const char* name, absl::string_view type, const char* help,
                    const char* file, void* current)
      : StoredFlag(name, type, help, file), current_(current) {}

  const void* storage() const override { return current_; }
  void (*validate_function() const)() override { return nullptr; }
  // A validator would have nothing to check, as ParseFrom refuses each text.
  void set_validate_function(void (*)()) override {}
  std::string DefaultValue() const override { return ""; }
  std::string CurrentValue() const override { return ""; }

 private:
  // Its id matches no type that a caller could ask for, so typed reads do not mistake the flag for
  // one of theirs.
  struct Unknown {};

  bool ParseFrom(absl::string_view text, absl::flags_internal::FlagSettingMode,
                 ValueSource, std::string& error) override {
    error =
        IllegalValue(text, type(), Name(), "values of this type are unknown");
    return false;
  }
  bool ValidateInputValue(absl::string_view) const override { return false; }
  absl::flags_internal::FlagFastTypeId TypeId() const override {
    return absl::base_internal::FastTypeId<Unknown>();
  }
  void Read(void* value) const override { new (value) Unknown; }
  bool IsSpecifiedOnCommandLine() const override { return false; }

  const void* const current_;
};

// The registry finds flags by name only.
struct StoredFlags {
  absl::Mutex mutex;
  std::vector<StoredFlag*> list ABSL_GUARDED_BY(mutex);
};

StoredFlags& GetStoredFlags() {
  static StoredFlags* const flags = new StoredFlags;
  return *flags;
}

// Compares with the address of the current value; the address of the default finds nothing.
StoredFlag* FindStoredFlag(const void* storage) {
  StoredFlags& flags = GetStoredFlags();
  absl::MutexLock lock(&flags.mutex);
  for (StoredFlag* const flag : flags.list) {
    if (flag->storage() == storage) return flag;
  }
  return nullptr;
}

std::string TypeName(const absl::CommandLineFlag& flag) {
  // Stored flags know the name they were defined with; the others are tried type by type.
  if (const auto* const stored = dynamic_cast<const StoredFlag*>(&flag)) {
    return stored->type();
  }
  if (flag.IsOfType<bool>()) return "bool";
  if (flag.IsOfType<int32_t>()) return "int32";
  if (flag.IsOfType<int64_t>()) return "int64";
  if (flag.IsOfType<uint64_t>()) return "uint64";
  if (flag.IsOfType<double>()) return "double";
  if (flag.IsOfType<std::string>()) return "string";
  return "unknown";
}

// Says "<name> set to <value>\n" or why not.
bool SetFlag(absl::CommandLineFlag* flag, absl::string_view text,
             FlagSettingMode mode, ValueSource source, std::string* message) {
  message->clear();
  // Succeeds with an empty message, since there is no value to show.
  if (flag->IsRetired()) return true;
  std::string error;
  // The cast keeps the number, so both enums must number their modes alike.
  if (!PrivateHandleAccessor::ParseFrom(
          *flag, text, static_cast<absl::flags_internal::FlagSettingMode>(mode),
          source, error)) {
    // Stored flags word their errors themselves. Abseil's own flags get the same wording here,
    // with no reason added.
    if (dynamic_cast<StoredFlag*>(flag) == nullptr) {
      error = IllegalValue(text, TypeName(*flag), flag->Name(), "");
    }
    *message = absl::StrCat("ERROR: ", error, "\n");
    return false;
  }
  *message = absl::StrCat(
      flag->Name(), " set to ",
      mode == kSetFlagDefault ? flag->DefaultValue() : flag->CurrentValue(),
      "\n");
  return true;
}

std::string UnknownFlag(absl::string_view name) {
  return absl::StrCat("ERROR: unknown command line flag '", name, "'\n");
}

struct Parsing {
  // Held by whoever parses.
  absl::Mutex mutex;
  ProgramInvocation program ABSL_GUARDED_BY(mutex);
};

Parsing& GetParsing() {
  static Parsing* const parsing = new Parsing;
  return *parsing;
}

// Needs argc of at least 1. Only the first call records anything, so later parses keep the
// original command line.
void RecordProgram(int argc, char** argv, ProgramInvocation* program) {
  if (!program->arguments.empty()) return;
  program->name = argv[0];
  for (int i = 0; i < argc; ++i) {
    program->arguments.push_back(argv[i]);
    absl::StrAppend(&program->command_line, i == 0 ? "" : " ", argv[i]);
  }
  // The plain sum of the bytes: "a b" gives 97 + 32 + 98 = 227. The cast makes bytes above 127
  // count as positive numbers.
  for (const char c : program->command_line) {
    program->checksum += static_cast<unsigned char>(c);
  }
}

// One pass over an argument vector.
class Parser {
 public:
  Parser(int argc, char** argv) : argc_(argc), argv_(argv) {}

  // Returns the number of flag arguments, which now stand first.
  int Parse();

  // By name.
  const std::map<std::string, std::string>& errors() const { return errors_; }

 private:
  void ParseFlag(absl::string_view argument);
  absl::CommandLineFlag* FindFlag(const std::string& name,
                                  std::optional<std::string>* value);
  bool TakeNextArgument(const absl::CommandLineFlag& flag, std::string* value);

  const int argc_;
  char** const argv_;
  int index_ = 1;  // Of the argument that is being looked at.
  // Holds the values taken from separate arguments too, each right after its flag.
  std::vector<char*> flags_;
  std::vector<char*> others_;
  std::map<std::string, std::string> errors_;
};

// With an int32 flag n, the arguments "in --n 5 --x=1 -- out" become "--n 5 --x=1 -- in out", and
// 4 is returned. Both groups keep their order.
int Parser::Parse() {
  for (; index_ < argc_; ++index_) {
    absl::string_view argument = argv_[index_];
    // A lone "-" is an ordinary argument.
    if (!absl::StartsWith(argument, "-") || argument == "-") {
      others_.push_back(argv_[index_]);
      continue;
    }
    flags_.push_back(argv_[index_]);
    argument.remove_prefix(absl::StartsWith(argument, "--") ? 2 : 1);
    // Only "--" gets here empty. It counts as a flag argument, and what follows it is taken
    // unread.
    if (argument.empty()) {
      others_.insert(others_.end(), argv_ + index_ + 1, argv_ + argc_);
      break;
    }
    ParseFlag(argument);
  }
  // Both lists hold copies of the pointers and together have argc_ - 1 of them, so overwriting the
  // vector in place loses none and argv_[0] stays.
  std::copy(others_.begin(), others_.end(),
            std::copy(flags_.begin(), flags_.end(), argv_ + 1));
  return flags_.size();
}

void Parser::ParseFlag(absl::string_view argument) {
  const size_t equals = argument.find('=');
  const std::string name(argument.substr(0, equals));
  std::optional<std::string> value;
  // "--x=" gives an empty value, which is different from none: only a flag without "=" may take
  // the next argument.
  if (equals != absl::string_view::npos) {
    value = std::string(argument.substr(equals + 1));
  }
  absl::CommandLineFlag* const flag = FindFlag(name, &value);
  if (flag == nullptr) return;
  if (!value.has_value() && !TakeNextArgument(*flag, &value.emplace())) return;
  std::string message;
  if (!SetFlag(flag, *value, kSetFlag, absl::flags_internal::kCommandLine,
               &message)) {
    // Keyed by flag, so a later error for the same flag replaces the earlier one.
    errors_[std::string(flag->Name())] = message;
  }
}

// Gives a boolean flag the value that its bare name stands for.
absl::CommandLineFlag* Parser::FindFlag(const std::string& name,
                                        std::optional<std::string>* value) {
  // The full name goes first, so a flag "node" is not read as the negation of "de".
  if (absl::CommandLineFlag* const flag = absl::FindCommandLineFlag(name)) {
    // A boolean therefore does not take the next argument: in "--x false" the word "false" is left
    // as an ordinary argument.
    if (flag->IsOfType<bool>() && !value->has_value()) *value = "1";
    return flag;
  }
  absl::CommandLineFlag* const negated =
      absl::StartsWith(name, "no") ? absl::FindCommandLineFlag(name.substr(2))
                                   : nullptr;
  if (negated == nullptr) {
    errors_[name] = UnknownFlag(name);
    return nullptr;
  }
  if (!negated->IsOfType<bool>()) {
    errors_[name] =
        absl::StrCat("ERROR: boolean value (", name, ") specified for ",
                     TypeName(*negated), " command line flag\n");
    return nullptr;
  }
  *value = "0";
  return negated;
}

bool Parser::TakeNextArgument(const absl::CommandLineFlag& flag,
                              std::string* value) {
  const std::string name(flag.Name());
  const std::string help = flag.Help();
  if (index_ + 1 == argc_) {
    const bool has_help =
        !help.empty() && help != absl::flags_internal::kStrippedFlagHelp;
    errors_[name] = absl::StrCat(
        "ERROR: flag '", argv_[index_], "' is missing its argument",
        has_help ? "; flag description: " : "", has_help ? help : "", "\n");
    return false;
  }
  // Advancing index_ here makes the loop in Parse skip the value. It is taken even when it starts
  // with "-", so "--n -5" sets -5.
  flags_.push_back(argv_[++index_]);
  *value = argv_[index_];
  // A text flag whose help speaks of true or false is easily taken for a boolean, and then the
  // following flag ends up as its value.
  if (absl::StartsWith(*value, "-") && flag.IsOfType<std::string>() &&
      (absl::StrContains(help, "true") || absl::StrContains(help, "false"))) {
    LOG(WARNING) << "Did you really mean to set flag '" << name
                 << "' to the value '" << *value << "'?";
  }
  return true;
}

[[noreturn]] void ExitWithErrors(
    const std::map<std::string, std::string>& errors) {
  // The map is ordered, so errors appear by name, not by place on the command line.
  for (const auto& [name, error] : errors) fputs(error.c_str(), stderr);
  fputs("NOTE: command line flags are disabled in this build\n", stderr);
  fflush(stderr);
  exit(1);
}

}  // namespace

// Passing null removes the validator, which is needed before a different one can be set.
// Registering the same one again succeeds. The present value is not checked, only those set
// afterwards.
bool RegisterValidateFunction(const void* value, void (*validate)()) {
  StoredFlag* const flag = FindStoredFlag(value);
  if (flag == nullptr) {
    LOG(WARNING) << "Ignoring RegisterValidateFunction() for flag pointer "
                 << value << ": no flag found at that address";
    return false;
  }
  void (*const present)() = flag->validate_function();
  if (validate == present) return true;
  if (validate != nullptr && present != nullptr) {
    LOG(WARNING) << "Ignoring RegisterValidateFunction() for flag '"
                 << flag->Name() << "': validate-fn already registered";
    return false;
  }
  flag->set_validate_function(validate);
  return true;
}

}  // namespace base_flags

using namespace base_flags;  // NOLINT

void DefineFlag(const char* name, absl::string_view type, const char* help,
                const char* file, void* current_value, void* default_value) {
  // Strips a namespace, so "std::string" becomes "string". Without a colon npos + 1 wraps to 0 and
  // nothing is removed.
  type.remove_prefix(type.rfind(':') + 1);
  // Only the type of the tag matters; its value is not used.
  const auto make = [&](auto tag) -> StoredFlag* {
    return new TypedFlag<decltype(tag)>(name, type, help, file, current_value,
                                        default_value);
  };
  StoredFlag* flag;
  if (type == "bool") {
    flag = make(bool());
  } else if (type == "int32") {
    flag = make(int32_t());
  } else if (type == "int64") {
    flag = make(int64_t());
  } else if (type == "uint64") {
    flag = make(uint64_t());
  } else if (type == "double") {
    flag = make(double());
  } else if (type == "string") {
    flag = make(std::string());
  } else {
    LOG(ERROR) << "Unknown flag type '" << type << "'";
    // Registered all the same, so setting it reports the unknown type instead of an unknown flag.
    flag = new FlagOfUnknownType(name, type, help, file, current_value);
  }
  // The registry and the list keep this pointer, so the flag must never be deleted.
  absl::flags_internal::RegisterCommandLineFlag(*flag, nullptr);
  StoredFlags& flags = GetStoredFlags();
  absl::MutexLock lock(&flags.mutex);
  flags.list.push_back(flag);
}

int ParseFlagArguments(int* argc, char*** argv, bool remove_flags) {
  // Without a program name there is no argv[0] to record or move.
  if (*argc < 1) return 0;
  Parser parser(*argc, *argv);
  int first_other;
  {
    Parsing& parsing = GetParsing();
    // Validators run while this is held, so they must not call GetProgramInvocation, which takes
    // the same mutex.
    absl::MutexLock lock(&parsing.mutex);
    // Must come before Parse, which reorders the arguments.
    RecordProgram(*argc, *argv, &parsing.program);
    first_other = 1 + parser.Parse();
  }
  // The lock is released by now, so whatever runs during exit can still ask for the invocation.
  if (!parser.errors().empty()) ExitWithErrors(parser.errors());
  if (!remove_flags) return first_other;
  // Moves the program name into the slot of the last flag argument and starts the vector there.
  // With 7 arguments, 4 of them for flags, slot 4 gets the name and 3 arguments remain.
  const int removed = first_other - 1;
  (*argv)[removed] = (*argv)[0];
  *argv += removed;
  *argc -= removed;
  return 1;
}

std::string SetFlagFromText(absl::string_view name, absl::string_view text,
                            FlagSettingMode mode) {
  absl::CommandLineFlag* const flag = absl::FindCommandLineFlag(name);
  // Stands for the case of no flag; SetFlag clears it otherwise.
  std::string message = UnknownFlag(name);
  if (flag == nullptr ||
      !SetFlag(flag, text, mode, absl::flags_internal::kProgrammaticChange,
               &message)) {
    fputs(message.c_str(), stderr);
    // Retired flags return an empty text too, but write nothing to stderr.
    return "";
  }
  VLOG(1) << (mode == kSetFlagDefault ? "default value of " : "") << "FLAGS_"
          << message;
  return message;
}

ProgramInvocation GetProgramInvocation() {
  Parsing& parsing = GetParsing();
  absl::MutexLock lock(&parsing.mutex);
  // Copied under the lock. Before the first parse its texts are empty.
  return parsing.program;
}

std::string ProgramShortName() {
  // The base name is a view into the temporary invocation, so it has to be copied within this
  // expression.
  return std::string(base::FileBasename(GetProgramInvocation().name));
}

std::string ProgramUsageText() {
  return "Warning: SetUsageMessage() never called";
}
