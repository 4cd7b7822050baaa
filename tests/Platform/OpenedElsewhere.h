/*
 * Starts a child that opens a file in the given mode and then sleeps until it is ended, so that
 * tests can meet a file in use.
 */
#pragma once

#include "Platform/Files.h"
#include "tests/Platform/Child.h"

/// A file that another program has open.
class OpenedElsewhere {
public:
    explicit OpenedElsewhere(const std::string& path, const platform::OpenMode& mode = {})
        : _program([&] {
              const platform::File file = platform::File::open(path, mode);
              _steps.add();
              while (true)
                  pause();
              return true;
          }) {
        _steps.waitForOne();
    }

private:
    // Stands before _program, because the child's function already uses it while that member is
    // being made.
    ChildSteps _steps;
    Child _program;
};
