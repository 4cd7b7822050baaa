#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class SXArrangementMelodyRep;
class SXTrack;

/// What stands beside a track: its name, the buttons below it, and whether it is mono or stereo.
class SXTrackHeader {
public:
    /// The lane's track is null while its melody is in none: then there are no buttons.
    SXTrackHeader(const SXArrangementMelodyRep* lane, ZKRect frame);

    enum Button { NoButton = -1, SoloButton, MuteButton, RecordButton };
    Button getButtonAtPoint(ZKPoint point) const;
    bool isNameAt(float y) const { return y < _frame.y + buttonsTop; }
    bool isBelowButtonsAt(float y) const { return y > _frame.y + buttonsTop + buttonSize; }
    /// For the field in which another one is typed.
    ZKRect getNameFieldFrame() const { return {_frame.x + 3, _frame.y + 4, _frame.width - 10, 18}; }

    enum State { Plain, Current, Dragged };
    void draw(ZKGraphicsContext* context, State state) const;

private:
    static constexpr float buttonsTop = 20;
    static constexpr float buttonSize = 12;

    ZKRect getButtonRect(Button button) const;
    void drawName(ZKGraphicsContext* context, State state) const;
    void drawButton(ZKGraphicsContext* context, Button button) const;
    void drawChannelFormat() const;

    SXTrack* _track;
    ZKRect _frame;
};
