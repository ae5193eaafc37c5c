// The recorded commands that open, save and close documents.
#pragma once

void rec_close(bool notCurrent, const unsigned char* name);
