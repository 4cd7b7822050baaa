#pragma once

// The phrase and how it sounds: notes, musical time, analysed sound files, arrangements, detection and resynthesis.

#include "Common/Model/SXModelServices.h"
