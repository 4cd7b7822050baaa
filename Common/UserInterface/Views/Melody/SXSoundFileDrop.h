#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class SXMelody;
class SXRawNote;
class SXZoroView;
class ZKFilePath;
class ZKSoundFile;
struct SXDroppedSound;
struct SXTimeRange;

/// A sound file that is dragged over a note view, from another program or another window of ours. A frame shows where
/// its notes would come; they go into the melody below the pointer.
class SXSoundFileDrop {
public:
    explicit SXSoundFileDrop(SXZoroView* view) : _view(view) {}
    ~SXSoundFileDrop() { stopScrolling(); }
    SXSoundFileDrop(const SXSoundFileDrop&) = delete;
    SXSoundFileDrop& operator=(const SXSoundFileDrop&) = delete;

    static bool isOfferedBy(ZKDraggingInfo* info);
    /// The sound itself stays where it is.
    static int32_t getOperation(ZKDraggingInfo* info);

    int32_t hover(ZKDraggingInfo* info);
    /// Goes on while the pointer rests at the view's edge.
    void scroll(ZKDraggingInfo* info);
    void stopScrolling();
    /// False when no notes have come of it.
    bool insert(ZKDraggingInfo* info);
    void forget();
    void draw(ZKRect rect) const;

    // -- For the view, which places it and has its image made

    bool hasNotes() const { return _hasNotes; }
    /// Where the sound's first note would come, whose place beside the grid stays, or the silence that it keeps.
    double getDropTimeAtX(float x) const;
    float getDropXAtX(float x) const;
    /// In time; its height is the view's. The notes are null for a sound that is not analysed.
    SXDroppedSound place(ZKSoundFile* soundFile, ZKList* notes, float x) const;
    /// Makes the image, which says what becomes of the sound, and answers its place. No pitch text stands for the
    /// original one.
    ZKRect makeImage(SXDroppedSound& sound, const char* table, ZKString* pitchText);
    /// A plain tile.
    ZKRect makeTile(ZKSoundFile* soundFile, ZKList* notes);

private:
    ZKRect readFile(ZKDraggingInfo* info);
    void readRange(ZKDraggingInfo* info);
    /// The part of the sound that is dragged, or all.
    SXTimeRange getRange(ZKSoundFile* soundFile) const;
    ZKRef<ZKList> getNotes() const;
    void align(ZKList* notes);
    void alignToGrid(const SXRawNote* first);
    bool followsTempo() const;
    int32_t getQuantaAtX(float x) const;
    double getDropTime(int32_t quanta) const;
    bool detect(ZKFilePath* path);
    template <class Draw>
    void drawImage(ZKSize size, Draw draw);
    ZKList* insertInto(SXMelody* melody, ZKFilePath* path, float x);

    SXZoroView* const _view;
    ZKRef<ZKDictionary> _analysis; ///< as SXMidiFileFromSxdReader tells it; null where nothing can be dropped
    bool _hasNotes = false;        ///< before it is dropped
    float _rangeStart = -1;        ///< of the part that is dragged, in seconds
    float _rangeDuration = 0;
    int32_t _snapOffset = 0;  ///< quanta from the grid to the first note
    double _beatZeroTime = 0; ///< in the sound
    bool _keepsSilence = false;
    int32_t _silenceQuanta = 0; ///< before the first note

    ZKRef<ZKImage> _image;
    ZKRect _frame; ///< empty while it is nowhere
    ZKRef<ZKTimer> _scrollTimer;
    ZKRef<ZKDraggingInfo> _lastInfo; ///< while it scrolls
};
