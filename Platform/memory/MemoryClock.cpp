#include "Platform/memory/MemoryClock.h"

#include <atomic>

namespace platform {

namespace {

constexpr double none = -1;

constinit std::atomic<double> installedTime = none;

} // namespace

MemoryClock::~MemoryClock() { installedTime = none; }

void MemoryClock::setTime(double time) noexcept { installedTime = time; }

double MemoryClock::currentTime() noexcept { return installedTime; }

} // namespace platform
