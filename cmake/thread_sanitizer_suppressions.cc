// What ThreadSanitizer would wrongly call a race:
//
// Halide's tasks each make a strip of an image. The last strip ends where the
// image does, so it can share rows with the one before it; both tasks write the
// same values there.
//
// Abseil's search for deadlocks, the graphics driver, TensorFlow Lite and TBB,
// which OpenCV uses, keep their threads apart by means that ThreadSanitizer
// cannot see.
//
// Of several threads that load an object, the first one keeps it.
// ThreadSanitizer takes the vain attempts of the others for writes.

extern "C" const char* __tsan_default_suppressions() {
  return "race_top:_par_for_\n"
         "race:synchronization_internal::GraphCycles\n"
         "race:swrast_dri.so\n"
         "race:libtensorflowlite_c.so\n"
         "race:libtbb.so\n"
         "race_top:ebs_ObjectFRPtr::loadOnce\n";
}
