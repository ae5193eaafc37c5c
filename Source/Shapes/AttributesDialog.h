#pragma once

bool shape_name_dialog(bool defaults); // of the selected shapes, or of new ones
