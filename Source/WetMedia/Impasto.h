// Impasto lighting of documents.
#pragma once

#include "Frameworks/Renderer/Emap.h"

struct picture;

struct emap_impasto : CEmap {};

// Gives a picture a flat depth plane; false when memory runs out.
bool create_impasto_db(picture* p);
