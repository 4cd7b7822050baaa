#pragma once

#include <string>

/// Tells how far the program is: as a bar on a terminal, elsewhere as a line now and then.
class ProgressBar {
public:
    ProgressBar();
    ~ProgressBar() { end(); }

    /// From 0 to 1.
    void show(double fraction, const std::string& what);
    /// All is done.
    void end();

private:
    bool _isTerminal;
    int _shownPercent = -1;
    std::string _shownText;
};
