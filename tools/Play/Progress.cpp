/*
 * Shows named steps on standard output, each with its share in percent. A new name finishes the
 * step before it, and a terminal is drawn to only when the whole percent changes. A request to end
 * is looked for on each call of show, before anything is printed.
 */
#include "tools/Play/Progress.h"

#include <iostream>

Progress::Progress(bool isTerminal, platform::EndRequests* endRequests)
    : _isTerminal(isTerminal), _endRequests(endRequests) {}

Progress::~Progress() {
    if (!_step.empty() && _isTerminal)
        std::cout << std::endl;
}

void Progress::show(const std::string& step, size_t done, size_t total) {
    if (_endRequests && _endRequests->take())
        throw Stopped();
    if (step != _step) {
        finish();
        _step = step;
        if (!_isTerminal)
            std::cout << step << std::endl;
    }
    // Rounds down, so 3 of 8 gives 37; a total of 0 counts as done.
    const auto percent = static_cast<int32_t>(total > 0 ? done * 100 / total : 100);
    if (percent != _percent && _isTerminal)
        draw(percent);
    _percent = percent;
}

void Progress::finish() {
    if (!_step.empty() && _isTerminal) {
        draw(100);
        std::cout << std::endl;
    }
    _step.clear();
    _percent = -1;
}

void Progress::draw(int32_t percent) const {
    constexpr int32_t width = 40;
    const auto filled = static_cast<size_t>(percent * width / 100);
    std::cout << '\r' << _step << "  [" << std::string(filled, '#') << std::string(width - filled, '.') << "] "
              << percent << " %" << std::flush;
}
