/*
 * Keeps a process-wide table of initialisers by type and name, under one mutex, and runs them on
 * request. A constructor enters its object; Require finds it, marks its type as started and calls
 * the function once, outside the lock. Registration should come before the first Require of its
 * type: a later one is logged as an error but still taken.
 */
#include "base/zenvoinit.h"

#include <map>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/check.h"
#include "base/log.h"

namespace {

struct InitializerData {
  ZenvoInitializer* initializer_obj = nullptr;
  bool initializer_obj_constructed = false;
};

struct TypeData {
  std::map<std::string, InitializerData> initializers;
  bool has_any_run = false;
};

struct Registry {
  absl::Mutex mutex;
  std::map<std::string, TypeData> types ABSL_GUARDED_BY(mutex);
};

// Built on first use, because static objects of other units may register before this unit's are
// initialised. Never deleted, so it also outlasts static destruction.
Registry& GetRegistry() {
  static Registry* const registry = new Registry;
  return *registry;
}

}  // namespace

ZenvoInitializer::ZenvoInitializer(const std::string& type,
                                   const std::string& name, void (*function)())
    : type_(type), name_(name), function_(function) {
  Register();
}

void ZenvoInitializer::Register() {
  ZenvoInitializer* const init = this;
  Registry& registry = GetRegistry();
  absl::MutexLock lock(&registry.mutex);
  TypeData& type = registry.types[type_];
  if (type.has_any_run) {
    LOG(ERROR) << "Registering initializer '" << name_
               << "' too late: some initializers of type '" << type_
               << "' have executed";
  }
  InitializerData* const idata = &type.initializers[name_];
  if (idata->initializer_obj == nullptr) idata->initializer_obj = init;
  // A second object of this name fails here. The same object registered twice passes and fails at
  // the next check.
  CHECK_EQ(idata->initializer_obj, init)
      << "There is more than one initializer with name '" << name_ << "'";
  CHECK(!idata->initializer_obj_constructed)
      << ": Multiple occurrences of initializer '" << name_ << "'";
  idata->initializer_obj_constructed = true;
}

void ZenvoInitializer::Require(const std::string& type,
                               const std::string& name) {
  ZenvoInitializer* initializer;
  {
    Registry& registry = GetRegistry();
    absl::MutexLock lock(&registry.mutex);
    TypeData& type_data = registry.types[type];
    initializer = type_data.initializers[name].initializer_obj;
    CHECK(initializer != nullptr)
        << ": No initializer '" << name << "' of type '" << type << "'";
    // Set before the function runs, so whatever that function registers for this type already
    // counts as late.
    type_data.has_any_run = true;
  }
  // The lock is released by now, since the function may call Require itself and absl::Mutex can't
  // be locked twice by one thread.
  absl::call_once(initializer->run_, initializer->function_);
}

std::vector<std::string> ZenvoInitializer::Names(const std::string& type) {
  Registry& registry = GetRegistry();
  absl::MutexLock lock(&registry.mutex);
  std::vector<std::string> names;
  // The map is ordered, so names come out sorted, not in order of registration.
  for (const auto& [name, data] : registry.types[type].initializers) {
    names.push_back(name);
  }
  return names;
}

bool ZenvoInitializer::HasAnyRun(const std::string& type) {
  Registry& registry = GetRegistry();
  absl::MutexLock lock(&registry.mutex);
  return registry.types[type].has_any_run;
}
