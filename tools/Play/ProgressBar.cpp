/*
 * Prints a fraction and a text, and remembers both so that a call which changes neither prints
 * nothing. A terminal has one line that is overwritten; elsewhere a line comes only with another
 * tenth.
 */
#include "tools/Play/ProgressBar.h"

#include <algorithm>
#include <iostream>

#include <unistd.h>

namespace {

constexpr int width = 30;
constexpr int textWidth = 46;

} // namespace

ProgressBar::ProgressBar() : _isTerminal(isatty(STDOUT_FILENO)) {}

void ProgressBar::show(double fraction, const std::string& what) {
    const int percent = std::clamp(static_cast<int>(fraction * 100), 0, 100);
    if (percent == _shownPercent && what == _shownText)
        return;
    // From 19 to 20 percent prints a line, from 20 to 21 doesn't, even with a new text.
    const bool isNextTenth = _shownPercent < 0 || percent / 10 != _shownPercent / 10;
    _shownPercent = percent;
    _shownText = what;
    if (_isTerminal) {
        const int filled = percent * width / 100;
        std::string text = what.substr(0, textWidth);
        // Blanks cover what a longer text has left.
        text.resize(textWidth, ' ');
        std::cout << "\r[" << std::string(static_cast<size_t>(filled), '#')
                  << std::string(static_cast<size_t>(width - filled), '.') << "] " << percent << "% " << text
                  << std::flush;
    } else if (isNextTenth) {
        std::cout << percent << "% " << what << std::endl;
    }
}

void ProgressBar::end() {
    if (_shownPercent >= 0 && _isTerminal)
        std::cout << "\r" << std::string(width + textWidth + 10, ' ') << "\r" << std::flush;
    // Makes a second call, such as the destructor's, print nothing.
    _shownPercent = -1;
}
