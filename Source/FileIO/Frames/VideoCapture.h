// A still picture from a camera.
#pragma once

// Shows what the camera sees, at full size (1) or half of it (2), until a click takes the picture: it goes to the
// clipboard and into a new document. Escape gives up.
void CMDGrabVideo(int scale);
