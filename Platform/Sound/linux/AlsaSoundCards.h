#pragma once

#include "Platform/Sound/SoundCard.h"

namespace platform {

/// The cards that the kernel knows, and the one that the user has chosen for the whole desktop.
class AlsaSoundCards final : public SoundCards {
public:
    std::vector<std::string> names() override;
    std::unique_ptr<SoundCard> open(const std::string& name, SoundCard::Error& error) override;
};

} // namespace platform
