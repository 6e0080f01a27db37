#include "wireless/android/camera/llv/lib_align/device.h"
