#include "wireless/android/camera/lib_face/landmark_detector.h"
