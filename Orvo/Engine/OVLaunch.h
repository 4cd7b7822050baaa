#pragma once

#include <memory>

class SXModelServices;

/// What the instrument needs in a process before its first instance: the user's settings, the soundbanks, and whole
/// phrases kept in memory. A program that works with phrases, too, has one of these for as long as it does:
///
///     const OVLaunch launch;
///
/// Fatal errors return from then on, and questions to the user are answered so that work goes on.
class OVLaunch {
public:
    OVLaunch();
    /// With somebody who asks the user.
    explicit OVLaunch(std::unique_ptr<SXModelServices> services);
    /// Everything that waits for the end of the process ends here.
    ~OVLaunch();
    OVLaunch(const OVLaunch&) = delete;
    OVLaunch& operator=(const OVLaunch&) = delete;

private:
    const std::unique_ptr<SXModelServices> _services;
};
