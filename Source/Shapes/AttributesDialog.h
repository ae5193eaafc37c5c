// The dialog for a shape's name, stroke and fill.
#pragma once

bool shape_name_dialog(bool defaults); // of the selected shapes, or of new ones
