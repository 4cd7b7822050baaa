#pragma once

/// In seconds, how soon an arrow or a button that is held steps again.
namespace ZKHeldRepeats {

constexpr double first = 0.5;
constexpr double next = 0.1;

} // namespace ZKHeldRepeats
