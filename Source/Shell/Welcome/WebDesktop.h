// The windows and the drawing that the program lends to the web window bundle.
#pragma once

#include "bundles/web/Velmora.h"

WebDesktop& desktop_for_pages();
