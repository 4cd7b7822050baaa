#pragma once

// For edits that vary notes by chance. The sequence is that of the process.

/// From 0 to 1, in 32767 steps.
double SXGetRandomNumber();
/// Up or down, by half of the amount to all of it.
double SXGetRandomShift(double amount);
