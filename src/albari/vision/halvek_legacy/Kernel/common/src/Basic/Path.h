#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PATH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PATH_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Names of files as data files hold them: relative ones are searched in the
// folders of an environment variable, backslashes are slashes, and "C:/data" is
// absolute on every machine.

bool esm_isAbsolutePath(const std::string& pathA);
std::string esm_toSlashes(std::string pathA);
// Without the dot; empty if there is none.
std::string esm_extension(const std::string& pathA);
std::string esm_lowerCaseExtension(const std::string& pathA);
// The folder. Only a root ends with its slash. Empty for a name alone.
std::string esm_directory(const std::string& pathA);

// modeA as in access( ), 4 for reading.
bool esm_isAccessible(const std::string& pathA, int32 modeA);
// Warns and is empty if the system cannot tell.
std::string esm_currentDir();
// Absolute and without "." and "..". Warns about a ".." that leads nowhere and
// leaves it.
std::string esm_normalizePath(const std::string& pathA);

// The first folder that has the file, of those that the variable lists,
// separated by blanks or ';'. The name itself if none has it, or if it is
// absolute.
std::string esm_findFile(const std::string& fileNameA, const char* envVarA,
                         int32 modeA, bool* foundA);
// Whether "./name" in data of a folder means a file there. What was opened by
// its name alone may also have its parts in the search path.
bool esm_isBeside(const std::string& fileNameA, const char* directoryA);
// A data file that another one names, or somebody else if the folder is null.
// What does not lie beside it is searched through TQL_PATH.
std::string esm_findDataFile(const std::string& fileNameA,
                             const char* directoryA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PATH_H_
