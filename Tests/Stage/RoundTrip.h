// The round trip of what a user has done to a document, and the tables that send commands on it. See README.md.
#pragma once

#include "Tests/Stage/Stage.h"

// start
void StartRoundTrip(Stage& stage, StageWords& words);
// round-trip [without undo file script text digits]
void CheckRoundTrip(Stage& stage, StageWords& words);

// The scenario that takes each row of a table through every situation; `only`: the rows whose titles begin so.
std::vector<StageLine> ScenarioOfTable(const std::string& tableFile, const std::string& only);
