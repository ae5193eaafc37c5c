// Recording of commands.
#pragma once

// While suspended nothing is recorded: commands that run other commands record only themselves.
bool temp_suspend_broadcasting();
void temp_resume_broadcasting(bool previous);
