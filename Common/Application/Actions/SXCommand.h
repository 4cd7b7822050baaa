#pragma once

#include <cstdint>
#include <span>
#include <string_view>

/// What a command shows in the menu bar.
struct SXCommandInMenu {
    const char* key = nullptr;
    const char* title = nullptr; ///< null for the same title as everywhere
};

/// Something that the user can do by menus, keys and controllers. A new one needs a row in SXCommand.cpp, one in the
/// table of whoever performs it (for edits of notes, in SXZoroViewCommandsNotes.cpp), and, to stand in the menu bar,
/// its name in SXMainMenu.cpp.
struct SXCommand {
    /// What a controller sends along, who hears when a key is let go, and what a key that is held does only once.
    enum Trait : int32_t { Value = 1, Channel = 2, Index = 4, HearsRelease = 8, DoesNotRepeat = 16 };

    const char* name; ///< of its action
    const char* title;
    const char* key = ""; ///< unless the menu bar gives it one; null for what only a controller can do
    SXCommandInMenu inMenu = {};
    int32_t traits = 0;
    // Of the value.
    float minimum = 0;
    float maximum = 0;
    float wheelMaximum = maximum; ///< for a pitch wheel, which rests halfway: a knob's middle is 64 of 127

    /// Raises for a name that no command has.
    static const SXCommand& get(std::string_view name);
};

struct SXCommandGroup {
    const char* identifier; ///< null for what stands in the menu bar alone
    const char* title;
    const char* parent;
    std::span<const SXCommand> commands;
};

std::span<const SXCommandGroup> SXGetCommandGroups();
/// Starts or stops the song, which the user may hear while he decides about something else.
bool SXIsPlayCommand(std::string_view name);
