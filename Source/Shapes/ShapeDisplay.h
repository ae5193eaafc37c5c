// The marks of shapes over a document: outlines, points and handles.
#pragma once

class UmbrEditArea;
struct cruiser_group;

void shapes_update(UmbrEditArea& area);
void inval_shapes(cruiser_group* group);
