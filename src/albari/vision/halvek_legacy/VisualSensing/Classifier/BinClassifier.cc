#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"
