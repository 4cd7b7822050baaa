#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

/// Another user, in whose name the process works while he is here. Only an administrator's tests can have one.
class Guest {
public:
    Guest() { come(); }
    ~Guest() { EXPECT_TRUE(leave()); }
    Guest(const Guest&) = delete;

    bool come() { return seteuid(nobody) == 0; }
    bool leave() { return seteuid(_owner) == 0; }
    bool isHere() const { return geteuid() == nobody; }

private:
    static constexpr uid_t nobody = 65534;
    const uid_t _owner = geteuid();
};
