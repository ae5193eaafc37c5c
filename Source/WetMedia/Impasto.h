// Impasto lighting of documents.
#pragma once

#include "Frameworks/Renderer/Emap.h"

struct canvas;
struct picture;

struct emap_impasto : CEmap {};

// Gives a document its lighting, and a flat depth plane.
bool create_impasto(canvas* doc);
// Gives a picture a flat depth plane; false when memory runs out.
bool create_impasto_db(picture* p);
