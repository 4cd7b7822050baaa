#pragma once

#include <cstddef>
#include <string>

/// Tells on standard output what goes on: by a bar on a terminal, by a line for each step elsewhere.
class Progress {
public:
    explicit Progress(bool isTerminal);
    ~Progress();

    void show(const std::string& step, size_t done, size_t total);
    /// The present step is done.
    void finish();

private:
    void draw(int32_t percent) const;

    bool _isTerminal;
    std::string _step;
    int32_t _percent = -1;
};
