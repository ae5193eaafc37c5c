#pragma once

#include "Platform/Basics/Precompiled.h"

#include <gtest/gtest.h>
