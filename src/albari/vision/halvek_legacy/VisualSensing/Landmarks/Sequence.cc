#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Sequence.h"
