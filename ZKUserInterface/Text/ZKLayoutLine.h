#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// One line of a text that was laid out.
class ZKLayoutLine : public ZKObject {
    ZK_OBJECT(ZKLayoutLine, ZKObject)
public:
    /// Characters that are drawn together: a word, or one blank.
    struct Fragment {
        int32_t start = 0; ///< counted from the line's first character
        int32_t count = 0;
        float x = 0; ///< from the left edge of the line
        float width = 0;
        bool isWhitespace = false;
    };

    ZKRect getRect() const { return _rect; }
    void setRect(ZKRect rect) { _rect = rect; }
    /// Of its highest word.
    float getAscender() const { return _ascender; }
    float getDescender() const { return _descender; }
    void setMetrics(float ascender, float descender);
    ZKRange getCharacterRange() const { return _characterRange; }
    void setCharacterRange(ZKRange range) { _characterRange = range; }
    bool containsCharacter(int32_t index) const;
    /// After a change before it.
    void moveBy(int32_t distance, float dy);

    void setFragments(std::vector<Fragment> fragments) { _fragments = std::move(fragments); }
    const std::vector<Fragment>& getFragments() const { return _fragments; }
    bool hasWords() const;
    /// Where its characters stand, which its alignment may have moved.
    float getLeft() const { return _fragments.empty() ? _rect.x : _rect.x + _fragments.front().x; }
    float getRight() const;
    /// Null when no fragment holds the character.
    const Fragment* findFragment(int32_t index) const;

private:
    ZKRect _rect;
    float _ascender = 0;
    float _descender = 0;
    ZKRange _characterRange;
    std::vector<Fragment> _fragments;
};
