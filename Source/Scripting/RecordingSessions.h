#pragma once

void execute_recording(); // asks for a script and plays it
