#pragma once

#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"

class SXFileBrowserDataField;

/// A sound at a glance in a row of the Tune Depot.
class SXFileBrowserOverView : public SXSoundFileOverView {
    ZK_OBJECT(SXFileBrowserOverView, SXSoundFileOverView)
public:
    static constexpr float heightInRow = 34;

    /// The row that it stands in. Not retained.
    void setCell(SXFileBrowserDataField* cell) { _cell = cell; }
    /// The colours of the current one.
    void takeAppearance();

protected:
    void startDraggingFile(ZKEvent* event) override;

private:
    SXFileBrowserDataField* _cell = nullptr;
};
