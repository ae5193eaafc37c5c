// Previews of changes to a picture before it is painted from.
#pragma once

void ApplyUnderpainting(); // keeps a pending preview
void ResetUnderpainting(); // takes it back
