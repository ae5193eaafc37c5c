// The edges of the selection's marquee, in a pool for each document.
#pragma once

struct canvas;

void init_edges(canvas* doc);
void cleanup_edges(canvas* doc);
