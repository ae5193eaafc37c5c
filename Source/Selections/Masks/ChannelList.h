// The palette's list of masks.
#pragma once

void refresh_mask_list();
