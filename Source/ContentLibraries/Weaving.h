// The current weave.
#pragma once

extern bool weaving_changed; // the weave has changes that are not saved
