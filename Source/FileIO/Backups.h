// Which files the program has made as backups. Only those give way to newer ones: another file of such a name is the
// user's.
#pragma once

#include <string>

// What the names of the file's backups begin with.
std::string backup_stem(const std::string& path);
// The name that a backup of the file can take; empty when there is none.
std::string backup_path(const std::string& path);
// To be called once the backup is there.
void remember_backup(const std::string& backup);
