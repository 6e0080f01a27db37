#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Cascade.h"
