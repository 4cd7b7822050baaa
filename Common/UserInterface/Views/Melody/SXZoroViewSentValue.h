#pragma once

#include "Common/UserInterface/Views/Melody/SXZoroView.h"

#include <algorithm>
#include <string>

/// An action with what a control has sent along.
struct SXZoroView::SentValue {
    std::string name;
    float number = 0;
    int32_t integer = 0; ///< the number without its fraction
    ZKObject* object = nullptr;

    /// The entry of that name, or null.
    template <class Entry, size_t count>
    const Entry* findIn(const Entry (&entries)[count]) const {
        const Entry* found = std::ranges::find(entries, name, &Entry::name);
        return found == std::end(entries) ? nullptr : found;
    }
};
