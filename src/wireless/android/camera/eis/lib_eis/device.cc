#include "wireless/android/camera/eis/lib_eis/device.h"
