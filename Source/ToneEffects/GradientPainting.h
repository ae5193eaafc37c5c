// Covers the canvas with dabs of the current brush, each turned by the light of the clone source at its place.
#pragma once

void do_auto_ostrelin();
