#pragma once

/// For edits that vary notes by chance: from 0 to 1, in 32767 steps. The sequence is that of the process.
double SXGetRandomNumber();
