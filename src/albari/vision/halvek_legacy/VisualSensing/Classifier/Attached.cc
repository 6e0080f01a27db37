#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attached.h"
