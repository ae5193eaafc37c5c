// The digests by which the program knows that its shipped content is whole.
#pragma once

#include "Tools/ResourceMaker/Records.h"

std::vector<Record> key_records(const std::string& resources);
