/*
 * Ends the process through LOG(FATAL), which keeps the header's [[noreturn]] promise.
 */
#include "base/callback.h"

#include "base/log.h"

void FailIsRepeatable(const char* type_name) {
  LOG(FATAL) << "A " << type_name
             << " made with NewCallback() is not a repeatable callback!";
}
