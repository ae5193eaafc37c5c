// What the File menu does with documents.
#pragma once

#include "Platform/Basics/Types.h"

// Asks for size and paper, and opens a new document. Kind 1 is the scratch pad of the brush creator, without a question.
void do_file_new(int kind);
