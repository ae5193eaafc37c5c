#pragma once

// Brings the enabling of all menu items up to date.
void menu_update();
