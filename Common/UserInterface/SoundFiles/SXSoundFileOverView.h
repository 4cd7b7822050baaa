#pragma once

#include "ZKUserInterface/Views/ZKView.h"

class SXOverviewPictures;
class SXRawNote;
class ZKSoundFile;
struct SXOverviewRequest;

/// A sound file at a glance, as a cell of a browser shows it: its waveform or, when it has been analysed, its notes.
/// The user selects a part of it, which snaps to the notes, plays it, or drags it elsewhere.
///
/// What it shows is a picture that is drawn once and kept for all that show the same sound in the same way. The view
/// can wait for it: whoever shows many draws them again at "SXSoundFileOverViewDidLoadImageNotification", whose
/// dictionary has the "path" of the sound.
class SXSoundFileOverView : public ZKView {
    ZK_OBJECT(SXSoundFileOverView, ZKView)
public:
    // -- The sound

    /// Null shows none. The file is opened anew, also when the path is the same.
    void setFilePath(ZKFilePath* path);
    ZKFilePath* getFilePath() const { return _filePath; }
    /// Null when it can't be opened.
    ZKSoundFile* getSoundFile();
    /// 0 without a sound.
    double getDuration();
    /// 44100 without a sound.
    double getSampleRate();
    /// For sounds that have changed.
    static void purgeFileInfoCaches();

    // -- How it is shown

    enum DisplayMode : int32_t {
        Waveform = 0, ///< also for sounds without notes
        ScoreNotes = 1,
        WaveformWithScoreNotes = 2,
        WaveformOfNotes = 3, ///< as high as the notes are
    };
    /// Forgets the pictures that are waited for.
    void setDisplayMode(int32_t mode);
    int32_t getDisplayMode() const { return _displayMode; }
    /// False in the first mode.
    bool hasNotes();
    void setPixelsPerSecond(float pixelsPerSecond) { _pixelsPerSecond = pixelsPerSecond; }
    float getPixelsPerSecond() const { return _pixelsPerSecond; }
    /// The distance of staff lines.
    void setPixelsPerThird(int32_t pixels) { _pixelsPerThird = pixels; }
    void setDrawsBackground(bool draws) { _drawsBackground = draws; }
    void setDrawsForeground(bool draws) { _drawsForeground = draws; }

    /// None of these draws the view again.
    void setBackgroundColor(ZKColor* color) { setColor(_backgroundColor, color); }
    void setForegroundColor(ZKColor* color) { setColor(_foregroundColor, color); }
    void setSelectionBackgroundColor(ZKColor* color) { setColor(_selectionBackgroundColor, color); }
    void setSelectionForegroundColor(ZKColor* color) { setColor(_selectionForegroundColor, color); }
    void setCursorColor(ZKColor* color) { setColor(_cursorColor, color); }
    /// Of the plain waveform.
    void setWaveformOverViewColor(ZKColor* color) { setColor(_waveformOverViewColor, color); }
    /// Of the waveform that follows the notes, and of its edge.
    void setWaveformSplitFrontColor(ZKColor* color) { setColor(_waveformSplitFrontColor, color); }
    void setWaveformSplitBackColor(ZKColor* color) { setColor(_waveformSplitBackColor, color); }
    void setStaffColor(ZKColor* color) { setColor(_staffColor, color); }
    void setBarlineColor(ZKColor* color) { setColor(_barlineColor, color); }
    ZKColor* getSelectionBackgroundColor() const { return _selectionBackgroundColor; }
    ZKColor* getCursorColor() const { return _cursorColor; }

    // -- Selection and play position. Pixels count from the first note's bar, seconds from the file's beginning.

    struct Range {
        float location = 0;
        float length = 0;

        bool operator==(const Range&) const = default;
    };
    /// Limited to the sound. With `snapsToNotes` the times become those of the notes in the range.
    void setSelectedPixelRange(bool snapsToNotes, bool updatesPixelRange, float pixelLocation, float pixelLength);
    /// Takes both as they are.
    void setSelection(float timeLocation, float timeLength, float pixelLocation, float pixelLength);
    Range getSelectedTimeRange() const { return _selectedTimeRange; }
    Range getSelectedPixelRange() const { return _selectedPixelRange; }
    /// Shows it instead of the selection.
    void setPlayCursorSample(int32_t sample);
    static constexpr float noPlayCursor = -1;
    void hidePlayCursor() { _playCursorLocation = noPlayCursor; }

    // -- Pictures

    /// Draws without the picture until it is there. Otherwise drawing takes as long as the picture does.
    void setLoadsImagesAsynchronously(bool loadsAsynchronously) { _loadsImagesAsynchronously = loadsAsynchronously; }
    bool isImageCached(float height, float pixelsPerSecond);
    /// Drawn at once when it is missing. Null without a sound.
    ZKImage* getImage(float height, float pixelsPerSecond);
    void requestImage(float height, float pixelsPerSecond);
    static void cancelImageRequests();
    /// Longer sounds are cut off there. Pictures that were cut off before are drawn again when they are needed.
    void setMaximumImageWidth(float width);
    /// After a change of colours.
    static void purgeImageCache();

    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void handleEvent(ZKEvent* event) override;
    void sizeToFit() override;
    void drawRect(ZKRect rect) override;

protected:
    /// The user drags the sound away.
    virtual void startDraggingFile(ZKEvent* event) {}

private:
    friend class SXOverviewPictures;
    struct Drag;

    static void setColor(ZKRef<ZKColor>& member, ZKColor* color);
    /// Null for a sound without one, and for a damaged one.
    static ZKDictionary* getAnalysis(ZKFilePath* path);
    /// The place in the sound of what the picture begins with.
    double getTimeOffset();
    SXOverviewRequest getImageRequest(float height, float pixelsPerSecond);
    void imageDidLoad(const SXOverviewRequest& request);

    void drawSelection(ZKGraphicsContext* context);
    void drawImage();

    /// Both ranges, before they are limited to the sound.
    struct Selection {
        Range time;
        Range pixels;
    };
    Selection selectNotesInRange(Range time, ZKDictionary* analysis);
    /// What a note covers in the view.
    Range getShownRange(const SXRawNote* note) const;

    Drag beginDrag(ZKEvent* event);
    /// False when the sound was dragged away.
    bool continueDrag(ZKEvent* event, Drag& drag);
    void selectRange(Range pixels);
    void post(ZKString* notificationName, ZKObject* userInfo = nullptr);

    ZKRef<ZKFilePath> _filePath;
    ZKRef<ZKSoundFile> _soundFile;
    int32_t _displayMode = WaveformWithScoreNotes;
    float _pixelsPerSecond = 50;
    Range _selectedTimeRange;
    Range _selectedPixelRange;
    float _playCursorLocation = noPlayCursor;
    ZKRef<ZKColor> _backgroundColor;
    ZKRef<ZKColor> _foregroundColor;
    ZKRef<ZKColor> _selectionBackgroundColor;
    ZKRef<ZKColor> _selectionForegroundColor;
    ZKRef<ZKColor> _cursorColor;
    bool _drawsBackground = false;
    bool _drawsForeground = true;
    float _maximumImageWidth = 1024;
    bool _loadsImagesAsynchronously = true;
    int32_t _pixelsPerThird = 3;
    ZKRef<ZKColor> _waveformOverViewColor;
    ZKRef<ZKColor> _waveformSplitFrontColor;
    ZKRef<ZKColor> _waveformSplitBackColor;
    ZKRef<ZKColor> _staffColor;
    ZKRef<ZKColor> _barlineColor;
};
