# How every file is compiled and linked: optimisation, sanitizers and the compiler
# cache. Warnings belong to this project's own targets and are set in
# QuillLibrary.cmake.

option(QUILL_SANITIZE "Build with AddressSanitizer and UndefinedBehaviorSanitizer" OFF)
option(QUILL_SANITIZE_THREAD "Build with ThreadSanitizer" OFF)

# Checks stay on in every build, so NDEBUG buys nothing here.
set(CMAKE_CXX_FLAGS_RELEASE "-O2")
set(CMAKE_C_FLAGS_RELEASE "-O2")
# For files with loops over pixels and other numbers, which then use vector instructions:
# those of the processors that run the Halide pipelines, too.
set(QUILL_VECTOR_OPTIONS -O3)
if(CMAKE_SYSTEM_PROCESSOR STREQUAL x86_64)
  list(APPEND QUILL_VECTOR_OPTIONS -msse4.1)
endif()

# __FILE__ reads "base/log.cc" in whichever folder the tree lies. The second form
# is what the compiler cache makes of the first in a build folder beside src/.
add_compile_options(-ffile-prefix-map=${PROJECT_SOURCE_DIR}/src/=
  -ffile-prefix-map=../src/=)
# Every product is rounded before it is added: trained models expect that, and all
# processors give the same results.
add_compile_options(-ffp-contract=off)

if(CMAKE_SYSTEM_PROCESSOR STREQUAL arm)
  # With NEON, Eigen divides floats by an estimate that is right to 16 bits.
  add_compile_definitions(EIGEN_DONT_VECTORIZE)
  # Else stack traces end at the first function that cannot throw.
  add_compile_options(-funwind-tables)
endif()

if(QUILL_SANITIZE)
  add_compile_options(-O1 -g1 -fno-omit-frame-pointer
    -fsanitize=address,undefined -fno-sanitize-recover=undefined)
  add_link_options(-fsanitize=address,undefined)
  if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    add_compile_definitions(__SANITIZE_ADDRESS__)  # As GCC does by itself.
  endif()
  add_library(quill_address_sanitizer OBJECT ${PROJECT_SOURCE_DIR}/cmake/address_sanitizer.cc)
  link_libraries(
    $<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:quill_address_sanitizer>)
elseif(QUILL_SANITIZE_THREAD)
  # Tests that use Protobuf's reflection are compiled otherwise: see QuillProtobuf.
  set(CMAKE_DISABLE_PRECOMPILE_HEADERS ON)
  add_compile_options(-O1 -g1 -fsanitize=thread)
  add_link_options(-fsanitize=thread)
  add_library(quill_thread_sanitizer OBJECT
    ${PROJECT_SOURCE_DIR}/cmake/absl_thread_sanitizer.cc
    ${PROJECT_SOURCE_DIR}/cmake/thread_sanitizer_suppressions.cc)
  link_libraries(quill_thread_sanitizer)
endif()

if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  # Else the compiler cache takes every new precompiled header for another one.
  add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
endif()

# A test's own code runs for moments and compiles for long. The build for ARM tests
# what headers become when they are optimised.
if(NOT CMAKE_CROSSCOMPILING)
  set(QUILL_TEST_OPTIONS -O0)
endif()

# By itself, CMake starts a process of its own to remove the old archive, and ranlib to
# write again the table that ar writes. That counts with a thousand small libraries.
set(CMAKE_C_CREATE_STATIC_LIBRARY "rm -f <TARGET>" "<CMAKE_AR> qc <TARGET> <OBJECTS>")
set(CMAKE_CXX_CREATE_STATIC_LIBRARY ${CMAKE_C_CREATE_STATIC_LIBRARY})

# LLVM's linker takes half the time for a thousand test programs. Phones still get what the
# usual one makes of the library.
if(NOT CMAKE_CROSSCOMPILING)
  add_link_options(
    "$<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-fuse-ld=lld;LINKER:--threads=1>")
endif()

# The cache recognises a file in another checkout or build folder. With CCACHE_DEPEND
# it learns from the compiler which headers a file reads, and doesn't preprocess the
# file for that.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER env
    CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
    CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_INODECACHE=1 ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()
