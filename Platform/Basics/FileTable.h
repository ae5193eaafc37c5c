// Numbers for folders, files and volumes, behind FSSpec and FSRef. Folder and volume numbers last from run to run: they
// stand in `umbrane/folders` below the user's state folder. Numbers of files, and of temporary folders, live as long as
// the program.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::string CleanPath(std::string_view path); // absolute, without ".", "..", and a '/' at the end

uint32_t NodeNumber(std::string_view path);                 // makes one when there is none
std::string PathOfNode(uint32_t node);                      // empty for a number that was never given
void NodeMoved(std::string_view from, std::string_view to); // all below it moves along

int16_t NumberOfVolume(const std::string& root); // by its root folder
