#include "Source/Text/TextLayer.h"

text_cruiser::~text_cruiser() { delete text; }
