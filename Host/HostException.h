#pragma once

#include <stdexcept>

/// Something that the host cannot do, in words for whoever asked.
class HostException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};
