#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_result.h"
