// Controls of wet paint.
#pragma once

void rec_dry(); // records the command that dries it
