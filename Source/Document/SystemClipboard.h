// Exchange of pictures with other programs through the desktop's clipboard.
#pragma once

extern bool private_scrap_write; // a copied picture is promised to others and not yet handed over
bool write_mac_scrap();
// Takes over what others have copied since the last time.
void update_private_scrap();
