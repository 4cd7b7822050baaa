#pragma once

#include "Platform/EndRequests.h"

#include <cstddef>
#include <string>

/// Raised where the user stops the program, so that files that are not finished go on the way out.
class Stopped {};

/// Tells on standard output what goes on: by a bar on a terminal, by a line for each step elsewhere.
class Progress {
public:
    explicit Progress(bool isTerminal, platform::EndRequests* endRequests = nullptr);
    ~Progress();

    /// Raises `Stopped`.
    void show(const std::string& step, size_t done, size_t total);
    /// The present step is done.
    void finish();

private:
    void draw(int32_t percent) const;

    bool _isTerminal;
    platform::EndRequests* _endRequests;
    std::string _step;
    int32_t _percent = -1;
};
