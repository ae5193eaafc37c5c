// The pixels of lines, ovals and polygons. A pixel belongs to a shape when its centre lies inside.
#pragma once

#include "Platform/Drawing/Regions.h"

// The pen's rectangle at each point of the line, both ends included; the same from either end.
Region LineRegion(Point from, Point to, Point penSize);
// Corners are quarters of an oval of the given size; one as large as the rectangle makes an oval.
Region RoundRectRegion(const Rect& rect, int ovalWidth, int ovalHeight);
// What the pen covers just inside the outline, without gaps.
Region RoundRectFrame(const Rect& rect, int ovalWidth, int ovalHeight, Point penSize);
// Closed contours; where they overlap an even number of times is outside.
Region PolygonRegion(std::span<const std::vector<Point>> contours);
// The part of the rectangle in the sector; degrees clockwise from the top.
Region SectorRegion(const Rect& rect, int startAngle, int arcAngle);
