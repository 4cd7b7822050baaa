#pragma once

namespace platform {

/// What a window can do besides when somebody else, such as an effect, has opened one in it.
class WindowAroundOthers {
public:
    virtual ~WindowAroundOthers() = default;

    /// The other window takes all the room. Nothing happens where there is none.
    virtual void fillWithInnerWindow() = 0;
};

} // namespace platform
