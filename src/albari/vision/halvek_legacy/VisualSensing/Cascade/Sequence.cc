#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Sequence.h"
