/*
 * Works on file names as strings and goes to the system only for access checks, the current
 * directory and environment variables. Names are brought to forward slashes before they are taken
 * apart or joined, so later steps look for '/' alone. A name found inside a data file enters at
 * esm_findDataFile, which either joins it to the folder of that file or passes it to esm_findFile,
 * where the listed folders are tried in turn. Nothing is cached, so a changed variable or working
 * directory counts from the next call.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

bool esm_isAbsolutePath(const std::string& pathA) {
  if (pathA.empty()) return false;
  if (pathA[0] == '/') return true;
  // The size is checked first, so the indices are valid. The cast matters because isalpha is
  // undefined for negative chars. "C:a" fails here, having no slash after the colon.
  return pathA.size() >= 3 && std::isalpha(static_cast<uint8>(pathA[0])) &&
         pathA[1] == ':' && pathA[2] == '/';
}

std::string esm_toSlashes(std::string pathA) {
  std::replace(pathA.begin(), pathA.end(), '\\', '/');
  return pathA;
}

std::string esm_extension(const std::string& pathA) {
  const size_t dot = pathA.rfind('.');
  return dot == std::string::npos ? "" : pathA.substr(dot + 1);
}

std::string esm_lowerCaseExtension(const std::string& pathA) {
  std::string extension = esm_extension(pathA);
  for (char& c : extension) {
    c = static_cast<char>(std::tolower(static_cast<uint8>(c)));
  }
  return extension;
}

std::string esm_directory(const std::string& pathA) {
  const size_t last = pathA.find_last_of("/\\:");
  if (last == std::string::npos) return "";
  // A root keeps its slash, as "/" and "C:" would otherwise become "" and a drive without its
  // root. In "C:/c.lst" the last separator is at 2 with ':' before it, which gives "C:/".
  const bool isRoot = last == 0 || (last >= 2 && pathA[last - 1] == ':');
  return pathA.substr(0, pathA[last] == ':' || isRoot ? last + 1 : last);
}

bool esm_isAccessible(const std::string& pathA, int32 modeA) {
  return access(esm_toSlashes(pathA).c_str(), modeA) == 0;
}

std::string esm_currentDir() {
  std::string dir(32, '\0');
  // getcwd reports ERANGE when the buffer is too small, so the buffer doubles, 32, 64, 128, until
  // the name fits.
  while (getcwd(&dir[0], dir.size()) == nullptr) {
    if (errno != ERANGE) {
      ert_warn(
          "ert_String esm_currentDir(): cannot determine current directory");
      return "";
    }
    dir.resize(2 * dir.size());
  }
  // Going through c_str() cuts the string at its terminator and drops the unused rest of the
  // buffer.
  return dir.c_str();
}

std::string esm_normalizePath(const std::string& pathA) {
  std::string path = esm_toSlashes(pathA);
  if (!esm_isAbsolutePath(path)) path = esm_currentDir() + "/" + path;
  // This must precede the loop for "..", which would otherwise take "." for a parent folder. One
  // slash stays at the same position, so "/././" is caught as well.
  for (size_t at = path.find("/./"); at != std::string::npos;
       at = path.find("/./", at)) {
    path.erase(at, 2);
  }
  for (size_t at = path.find("/../"); at != std::string::npos;
       at = path.find("/../", at)) {
    // Slashes may be doubled.
    const size_t name = path.find_last_not_of('/', at);
    const size_t parent =
        name == std::string::npos ? name : path.rfind('/', name);
    if (parent == std::string::npos) {
      ert_warn(
          "void ert_TmplString< T >::normalizePath(): processed path contains "
          "parent directory string '..' but parent directory cannot be "
          "determined");
      break;
    }
    // Removes the parent's name and the ".." but keeps the slash behind it. In "/a/b/../../c", at
    // is 4 and parent 2, which leaves "/a/../c". The search resumes at parent, since that slash
    // may begin the next "/../".
    path.erase(parent, at + 3 - parent);
    at = parent;
  }
  return path;
}

std::string esm_findFile(const std::string& fileNameA, const char* envVarA,
                         int32 modeA, bool* foundA) {
  if (foundA != nullptr) *foundA = false;
  const char* const value = std::getenv(envVarA);
  if (esm_isAbsolutePath(fileNameA) || value == nullptr) return fileNameA;

  const std::string fileName = esm_toSlashes(fileNameA);
  const std::string folders = esm_toSlashes(value);
  size_t begin = folders.find_first_not_of(" ;");
  while (begin != std::string::npos) {
    // Without a further separator find_first_of gives npos, which the minimum turns into the end
    // of the string. The next search for a folder then finds nothing and the loop ends.
    const size_t end =
        std::min(folders.find_first_of(" ;", begin), folders.size());
    std::string path = folders.substr(begin, end - begin);
    if (path.back() != '/') path += '/';
    path += fileName;
    if (esm_isAccessible(path, modeA)) {
      if (foundA != nullptr) *foundA = true;
      return path;
    }
    begin = folders.find_first_not_of(" ;", end);
  }
  return fileName;
}

bool esm_isBeside(const std::string& fileNameA, const char* directoryA) {
  if (directoryA == nullptr || fileNameA.compare(0, 2, "./") != 0) return false;
  // Only for the folder "." is the file itself tested. With other folders "./" decides alone, even
  // if no such file exists.
  return std::strcmp(directoryA, ".") != 0 || esm_isAccessible(fileNameA, R_OK);
}

std::string esm_findDataFile(const std::string& fileNameA,
                             const char* directoryA) {
  const std::string fileName = esm_toSlashes(fileNameA);
  if (!esm_isBeside(fileName, directoryA)) {
    return esm_findFile(fileNameA, "TQL_PATH", R_OK, nullptr);
  }
  // Dropping just the dot keeps the slash that joins the two: "/d/m" and "./x" give "/d/m/x".
  return directoryA + fileName.substr(1);
}

FACE_NAMESPACE_END
