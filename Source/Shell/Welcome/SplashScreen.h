#pragma once

// Closes the splash screen when it is open.
void DisposeSplash();
