// What the sanitizers' runtime asks each program of a build with
// AddressSanitizer, so that its tests behave alike however they are started.

extern "C" {

const char* __lsan_default_options() {
  // GCC 12 mistakes some thread-local blocks of opened libraries for ones of an
  // old glibc, and the leak checker then crashes, in one of 64 layouts of
  // memory. It finds these blocks without that, too.
  return "intercept_tls_get_addr=0:print_suppressions=0";
}

// Memory that third-party code keeps for the life of the process. Drivers and
// plug-ins that a test has closed again leave no other names.
const char* __lsan_default_suppressions() {
  return "leak:argz_add_sep\n"  // Of newlocale, where LOCPATH is set.
         "leak:libEGL\n"
         "leak:libGLX\n"
         "leak:libgallium\n"
         "leak:swrast_dri\n"
         "leak:libLLVM\n"
         "leak:libglapi\n";
}

// Freed memory waits for late readers, but not 256 MB of it, as usual: that
// takes longer.
const char* __asan_default_options() { return "quarantine_size_mb=64"; }

const char* __ubsan_default_options() { return "print_stacktrace=1"; }
}
