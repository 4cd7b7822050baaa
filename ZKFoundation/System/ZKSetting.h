#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>
#include <limits>
#include <optional>

/// One setting of the user, declared once for the page where he makes it and for all who read it:
///
///     constexpr ZKSetting<bool> showsToolTips{"SXEnableToolTips", true};
///     if (showsToolTips.get())
///
/// Values are bool, int32_t, float or double. One of another kind or out of its range, which somebody else may have
/// left there, counts as not set.
template <class Value>
struct ZKSetting {
    const char* key;
    Value firstValue{};              ///< what a page stores for a user who has not chosen yet
    Value missingValue = firstValue; ///< what holds where nothing is stored, as in programs without such a page
    Value smallestValue = std::numeric_limits<Value>::lowest();
    Value largestValue = std::numeric_limits<Value>::max();

    /// The same, where no other values have a meaning.
    constexpr ZKSetting within(Value smallest, Value largest) const {
        return {key, firstValue, missingValue, smallest, largest};
    }

    Value get() const;
    bool isSet() const;
    void set(Value value) const;
    void storeFirstValue() const;
    ZKString* getKey() const;

private:
    std::optional<Value> find() const;
};

/// What is told when a setting has changed, and whether it is that one.
ZKString* ZKGetSettingDidChangeName();
bool ZKIsChangeOfSetting(ZKNotification* notification, const char* key);

/// Null where the preferences have no number for the key. Some forms of the file hold numbers as texts.
ZKObject* ZKFindNumberSetting(ZKString* key);
