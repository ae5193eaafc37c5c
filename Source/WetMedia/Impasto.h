// Impasto lighting of documents.
#pragma once

struct emap_impasto;
struct picture;

void dispose_impasto(emap_impasto* lighting);

// Gives a picture a flat depth plane; false when memory runs out.
bool create_impasto_db(picture* p);
