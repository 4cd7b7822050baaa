#pragma once

#include <cstdint>

namespace platform {

/// What a window can do besides when somebody else, such as an effect, has opened one in it.
class WindowAroundOthers {
public:
    virtual ~WindowAroundOthers() = default;

    /// The other window takes all the room. Nothing happens where there is none.
    virtual void fillWithInnerWindow() = 0;

    /// Keys go to our window around this one wherever the pointer is, unless the other window takes the keyboard.
    virtual void keepKeys() = 0;

    enum class PointerUse : uint8_t {
        None,
        Over,        ///< it is over the other window
        Pressing,    ///< a button is held that was pressed there, or in a menu that belongs to it, in no window of ours
        PressingText ///< the same, while the pointer looks as it does over texts that can be written
    };
    /// What the user does with the pointer there, whose events we don't get. To be asked again and again.
    virtual PointerUse pointerUse() = 0;
};

} // namespace platform
