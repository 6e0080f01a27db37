# Finds what the library calls but does not contain. A missing package stops the
# configuration with the name that Debian gives it.

macro(quill_find_package debian_package)
  find_package(${ARGN} QUIET)
  if(NOT ${ARGV1}_FOUND)
    message(FATAL_ERROR "${ARGV1} is missing. Run tools/setup, "
      "or install the Debian package ${debian_package}.")
  endif()
endmacro()

quill_find_package(libgtest-dev GTest)
quill_find_package(libbenchmark-dev benchmark)
quill_find_package(libabsl-dev absl)
quill_find_package(libprotobuf-dev Protobuf)
quill_find_package(libflatbuffers-dev flatbuffers NAMES flatbuffers Flatbuffers FlatBuffers)
quill_find_package(libeigen3-dev Eigen3)
if(QUILL_SANITIZE)
  # Else it allocates otherwise than Ceres' library, which frees some of that.
  target_compile_definitions(Eigen3::Eigen INTERFACE EIGEN_MALLOC_ALREADY_ALIGNED=1)
endif()
quill_find_package(libceres-dev Ceres)
quill_find_package(libopencv-dev OpenCV COMPONENTS core imgproc)
quill_find_package(libjsoncpp-dev jsoncpp)
quill_find_package(zlib1g-dev ZLIB)
if(CMAKE_CROSSCOMPILING)
  # Halide's compiler runs on this machine. Its package refuses builds for another
  # one, but they only need the part with plain headers and functions for CMake.
  include(/usr/lib/${CMAKE_HOST_SYSTEM_PROCESSOR}-linux-gnu/cmake/HalideHelpers14/HalideHelpersConfig.cmake)
else()
  quill_find_package(libhalide14-0-dev Halide 14
    PATHS /usr/lib/${CMAKE_LIBRARY_ARCHITECTURE}/cmake/Halide14)
endif()
find_package(Threads REQUIRED)

foreach(library_package IN ITEMS EGL:libegl-dev GLESv2:libgles-dev)
  string(REPLACE ":" ";" library_package ${library_package})
  list(GET library_package 0 library)
  list(GET library_package 1 package)
  find_library(${library}_LIBRARY ${library})
  if(NOT ${library}_LIBRARY)
    message(FATAL_ERROR "lib${library} is missing. Run tools/setup, "
      "or install the Debian package ${package}.")
  endif()
endforeach()
add_library(quill_gles INTERFACE)
add_library(GLES::GLES ALIAS quill_gles)
target_link_libraries(quill_gles INTERFACE ${GLESv2_LIBRARY} ${EGL_LIBRARY})

# TensorFlow Lite has no Debian package; tools/setup puts its C library here. Without
# the library, the build still needs the headers.
set(QUILL_TFLITE_DIR ${PROJECT_SOURCE_DIR}/build/tensorflow_lite CACHE PATH
  "Folder with TensorFlow Lite's C library and the folder of its headers, include")
option(QUILL_TFLITE
  "Run models with TensorFlow Lite; otherwise none can be loaded" ON)
set(needed_files include/tensorflow/lite/c/c_api.h)
if(QUILL_TFLITE)
  list(APPEND needed_files libtensorflowlite_c.so)
endif()
foreach(file IN LISTS needed_files)
  if(NOT EXISTS ${QUILL_TFLITE_DIR}/${file})
    message(FATAL_ERROR "TensorFlow Lite's ${file} is missing in ${QUILL_TFLITE_DIR}. "
      "Run tools/setup, or name another folder with -D QUILL_TFLITE_DIR=...")
  endif()
endforeach()
if(QUILL_TFLITE)
  add_library(quill_tensorflow_lite SHARED IMPORTED GLOBAL)
  set_target_properties(quill_tensorflow_lite PROPERTIES
    IMPORTED_LOCATION ${QUILL_TFLITE_DIR}/libtensorflowlite_c.so
    IMPORTED_NO_SONAME ON)
else()
  add_library(quill_tensorflow_lite STATIC ${PROJECT_SOURCE_DIR}/cmake/absent_tflite.cc)
  set_target_properties(quill_tensorflow_lite PROPERTIES POSITION_INDEPENDENT_CODE ON)
  target_include_directories(quill_tensorflow_lite PRIVATE ${QUILL_TFLITE_DIR}/include)
endif()
add_library(TensorFlowLite::C ALIAS quill_tensorflow_lite)
target_include_directories(quill_tensorflow_lite SYSTEM INTERFACE
  ${QUILL_TFLITE_DIR}/include)
