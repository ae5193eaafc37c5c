// Takes back a part of the last change. It makes no undo step of its own: Undo afterwards takes back all.
#pragma once

// 0 keeps the pixels and 1 gives back those of the newest undo step. False when that step holds none.
bool partial_undo(double fraction);
