// Building the current variant.
#pragma once

// Takes the dabs that were built for the same variant before; false when there are none.
bool try_reuse_dab_from_current_variant();
