#include "Source/ContentLibraries/CapturedDab.h"

#include "Platform/Basics/Memory.h"

Handle penpic_body = nullptr;
int16_t penpic_nrows = 0, penpic_ncols = 0;

void zap_penpic() {
    DisposeHandle(penpic_body);
    penpic_body = nullptr;
    penpic_nrows = penpic_ncols = 0;
}
