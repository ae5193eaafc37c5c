#pragma once

// Makes a preview lasting: before documents change, are saved or closed.
void ApplyUnderpainting();
