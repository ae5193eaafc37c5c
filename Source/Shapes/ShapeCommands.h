// Whether commands on the selected shapes can run now.
#pragma once

class UmbrEditArea;

bool average_legal(const UmbrEditArea* area);
bool make_compound_legal(const UmbrEditArea* area);
bool release_compound_legal(const UmbrEditArea* area);
bool join_legal();
bool convert_shapes_to_selections_legal();
// 0 when they can be blended, 1 when there are too few, 2 when one is of the wrong kind.
int tween_legal(const UmbrEditArea* area);
