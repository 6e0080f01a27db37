/*
 * Packs an error code, its error space and a message into one word. A canonical code without a
 * message sits in the word itself; other errors live in a counted Representation whose address is
 * stored plus 1. Copies share it, and SetCanonicalCode takes a private copy first, so that a
 * change doesn't show in other statuses. Error spaces are tables of functions that name codes and
 * map them to canonical ones; the two defined here register themselves during static
 * initialization.
 */
#include "util/task/status.h"

#include <atomic>

#include "absl/base/thread_annotations.h"
#include "absl/status/status.h"
#include "absl/strings/ascii.h"
#include "absl/strings/str_cat.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"

namespace util {
namespace {

// Indexed by code, so the order must follow the numbers of the codes.
constexpr const char* kCodeNames[] = {
    "OK",
    "CANCELLED",
    "UNKNOWN",
    "INVALID_ARGUMENT",
    "DEADLINE_EXCEEDED",
    "NOT_FOUND",
    "ALREADY_EXISTS",
    "PERMISSION_DENIED",
    "RESOURCE_EXHAUSTED",
    "FAILED_PRECONDITION",
    "ABORTED",
    "OUT_OF_RANGE",
    "UNIMPLEMENTED",
    "INTERNAL",
    "UNAVAILABLE",
    "DATA_LOSS",
    "UNAUTHENTICATED",
};

bool IsValidCode(int code) {
  return (code >= error::OK && code <= error::UNAUTHENTICATED) ||
         code == error::RESERVED;
}

// NOT_FOUND gives "not_found", while a number that is no valid code is printed as it is. RESERVED
// has no entry in the table and borrows a name.
std::string CanonicalCodeToString(const ErrorSpace* /*space*/, int code) {
  if (!IsValidCode(code)) return absl::StrCat(code);
  if (code == error::OK) return "OK";
  return absl::AsciiStrToLower(code == error::RESERVED ? "UNKNOWN"
                                                       : kCodeNames[code]);
}

int CanonicalCodeOfCanonical(const ErrorSpace* /*space*/,
                             const Status& status) {
  const int code = status.error_code();
  return IsValidCode(code) ? code : error::UNKNOWN;
}

constexpr ErrorSpace kCanonicalSpace = {
    [](const ErrorSpace*) -> std::string { return "generic"; },
    &CanonicalCodeToString, &CanonicalCodeOfCanonical};

// Codes here are errno values; ENOENT, for example, maps to NOT_FOUND.
constexpr ErrorSpace kPosixSpace = {
    [](const ErrorSpace*) -> std::string { return "util::PosixErrorSpace"; },
    [](const ErrorSpace*, int code) { return base::StrError(code); },
    [](const ErrorSpace*, const Status& status) {
      return static_cast<int>(absl::ErrnoToStatusCode(status.error_code()));
    }};

struct SpaceRegistry {
  absl::Mutex mutex;
  std::vector<const ErrorSpace* (*)()> spaces ABSL_GUARDED_BY(mutex);
};

SpaceRegistry& GetSpaceRegistry() {
  // Created on first use, since static initializers elsewhere may register a space before those of
  // this file have run.
  static SpaceRegistry* const registry = new SpaceRegistry;
  return *registry;
}

[[maybe_unused]] const bool spaces_registered = [] {
  RegisterErrorSpace(&CanonicalErrorSpace);
  RegisterErrorSpace(&PosixErrorSpace);
  return true;
}();

}  // namespace

const ErrorSpace* CanonicalErrorSpace() { return &kCanonicalSpace; }
const ErrorSpace* PosixErrorSpace() { return &kPosixSpace; }

void RegisterErrorSpace(const ErrorSpace* (*space)()) {
  SpaceRegistry& registry = GetSpaceRegistry();
  absl::MutexLock lock(&registry.mutex);
  registry.spaces.push_back(space);
}

std::vector<const ErrorSpace*> RegisteredErrorSpaces() {
  SpaceRegistry& registry = GetSpaceRegistry();
  absl::MutexLock lock(&registry.mutex);
  std::vector<const ErrorSpace*> spaces;
  // The functions are called under the registry's lock, so they must not register a space
  // themselves.
  for (const auto space : registry.spaces) spaces.push_back(space());
  return spaces;
}

struct Status::Representation {
  // Starts at 1 for the status that creates it.
  std::atomic<uint32_t> references{1};
  int32_t code;
  const ErrorSpace* space;
  std::string message;
  int32_t canonical_code = 0;  // 0: what the space says.

  Representation(const ErrorSpace* space, int code, absl::string_view message)
      : code(code), space(space), message(message) {}
};

Status::Status(int code, absl::string_view message)
    : Status(&kCanonicalSpace, code, message) {}

Status::Status(const ErrorSpace* space, int code, absl::string_view message) {
  // OK keeps neither space nor message, and word_ stays at its initial value.
  if (code == error::OK) return;
  if (space == &kCanonicalSpace && message.empty()) {
    word_ = InlineWord(code);
  } else {
    SetRepresentation(new Representation(space, code, message));
  }
}

Status& Status::operator=(const Status& other) {
  // Taking the new reference first keeps a self-assignment from deleting the representation it is
  // about to use.
  other.Ref();
  Unref();
  word_ = other.word_;
  return *this;
}

Status& Status::operator=(Status&& other) noexcept {
  if (this != &other) {
    Unref();
    word_ = other.word_;
    // The reference has moved along with the word, so the count stays the same. The source is left
    // as a valid error rather than as OK.
    other.word_ = InlineWord(error::INTERNAL);
  }
  return *this;
}

void Status::SetRepresentation(Representation* representation) {
  // Allocated objects have even addresses, so the added 1 marks the word as a pointer.
  word_ = reinterpret_cast<uintptr_t>(representation) + 1;
}

void Status::Ref() const {
  if (!is_inline()) {
    // Relaxed order is enough, because the caller already holds a reference that keeps the object
    // alive.
    representation()->references.fetch_add(1, std::memory_order_relaxed);
  }
}

void Status::Unref() const {
  if (is_inline()) return;
  Representation* const shared = representation();
  // A sole owner skips the costlier decrement. Otherwise fetch_sub returns the count before it, so
  // 1 means that this was the last reference.
  if (shared->references.load(std::memory_order_acquire) == 1 ||
      shared->references.fetch_sub(1, std::memory_order_acq_rel) == 1) {
    delete shared;
  }
}

int Status::error_code() const {
  // The code sits above the lowest bit: a word of 10 gives 5. The signed shift keeps negative
  // codes negative.
  return is_inline() ? static_cast<int>(static_cast<intptr_t>(word_) >> 1)
                     : representation()->code;
}

int Status::CanonicalCode() const {
  int code = error_code();
  if (!is_inline()) {
    const Representation& shared = *representation();
    // A code set by SetCanonicalCode wins over the space's own mapping. Whatever comes out, a code
    // that isn't valid ends up as UNKNOWN.
    if (shared.canonical_code > 0) {
      code = shared.canonical_code;
    } else if (shared.space != &kCanonicalSpace) {
      code = shared.space->canonical_code(shared.space, *this);
    }
  }
  return IsValidCode(code) ? code : error::UNKNOWN;
}

const std::string& Status::message() const {
  // Never deleted, so the returned reference stays good even during exit.
  static const std::string* const empty = new std::string;
  return is_inline() ? *empty : representation()->message;
}

const ErrorSpace* Status::error_space() const {
  return is_inline() ? &kCanonicalSpace : representation()->space;
}

void Status::SetCanonicalCode(int code) {
  // Inline statuses are canonical too and return here, so MakePrivate can rely on having a
  // representation.
  if (error_space() == &kCanonicalSpace) return;
  MakePrivate();
  representation()->canonical_code = code;
}

void Status::MakePrivate() {
  Representation* const shared = representation();
  // With a single reference nobody else can see the change, and no copy is needed.
  if (shared->references.load(std::memory_order_acquire) == 1) return;
  Representation* const copy =
      new Representation(shared->space, shared->code, shared->message);
  // The constructor doesn't take this field, and without this line an earlier setting would be
  // lost.
  copy->canonical_code = shared->canonical_code;
  Unref();
  SetRepresentation(copy);
}

std::string Status::ToString() const {
  if (ok()) return "OK";
  // NotFoundError("x") becomes "generic::not_found: x".
  const ErrorSpace* const space = error_space();
  return absl::StrCat(space->space_name(space),
                      "::", space->code_to_string(space, error_code()), ": ",
                      message());
}

bool operator==(const Status& a, const Status& b) {
  if (a.word_ == b.word_) return true;
  // Inline words that differ hold different codes, and a canonical error gets a representation
  // only if it has a message, so a mixed pair differs as well.
  if (a.is_inline() || b.is_inline()) return false;
  return a.error_code() == b.error_code() &&
         a.error_space() == b.error_space() && a.message() == b.message() &&
         a.CanonicalCode() == b.CanonicalCode();
}

std::ostream& operator<<(std::ostream& stream, const Status& status) {
  return stream << status.ToString();
}

// This and the functions below use canonical codes, so an empty message costs no allocation.
Status AbortedError(absl::string_view message) {
  return Status(error::ABORTED, message);
}
Status AlreadyExistsError(absl::string_view message) {
  return Status(error::ALREADY_EXISTS, message);
}
Status FailedPreconditionError(absl::string_view message) {
  return Status(error::FAILED_PRECONDITION, message);
}
Status InternalError(absl::string_view message) {
  return Status(error::INTERNAL, message);
}
Status InvalidArgumentError(absl::string_view message) {
  return Status(error::INVALID_ARGUMENT, message);
}
Status NotFoundError(absl::string_view message) {
  return Status(error::NOT_FOUND, message);
}
Status OutOfRangeError(absl::string_view message) {
  return Status(error::OUT_OF_RANGE, message);
}
Status UnavailableError(absl::string_view message) {
  return Status(error::UNAVAILABLE, message);
}
Status UnimplementedError(absl::string_view message) {
  return Status(error::UNIMPLEMENTED, message);
}
Status UnknownError(absl::string_view message) {
  return Status(error::UNKNOWN, message);
}

void KeepFirstError(const Status& status, Status* result) {
  // Once *result holds an error, later ones are dropped; an OK status changes nothing.
  if (result->ok()) *result = status;
}

}  // namespace util
