/*
 * Shows a sound as a strip with its waveform or notes, and over the background a selection or
 * cursor. Drawing turns the view's settings into a request for the shared picture store; with
 * asynchronous loading a missing picture is queued, and imageDidLoad marks the view for another
 * pass that finds it. Duration and sample rate come from a second store, also shared by the views,
 * so that a known sound needn't be opened for them. The path has to be set before any of this
 * yields a picture.
 */
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"

#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSoundKey.h"
#include "Common/UserInterface/SoundFiles/SXOverviewPictures.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXSoundFileOverView)
    .field<&SXSoundFileOverView::_displayMode>("_displayMode")
    .field<&SXSoundFileOverView::_pixelsPerSecond>("_pixelsPerSecond")
    .field<&SXSoundFileOverView::_playCursorLocation>("_playCursorLocation")
    .field<&SXSoundFileOverView::_backgroundColor>("_backgroundColor")
    .field<&SXSoundFileOverView::_foregroundColor>("_foregroundColor")
    .field<&SXSoundFileOverView::_selectionBackgroundColor>("_selectionBackgroundColor")
    .field<&SXSoundFileOverView::_selectionForegroundColor>("_selectionForegroundColor")
    .field<&SXSoundFileOverView::_cursorColor>("_cursorColor")
    .field<&SXSoundFileOverView::_drawsBackground>("_drawsBackground")
    .field<&SXSoundFileOverView::_drawsForeground>("_drawsForeground");

namespace {

// These defaults are also the answer for a missing path or an unreadable sound: no duration, but a
// sample rate that can be divided by.
struct SoundInfo {
    double duration = 0;
    double sampleRate = 44100;
};

/// Of the sounds that were shown last.
SXRecentValues<SoundInfo>& getSoundInfos() {
    // Allocated and not deleted, so no destructor runs at exit while something might still ask for
    // it.
    static auto& infos = *new SXRecentValues<SoundInfo>(100);
    return infos;
}

SoundInfo findSoundInfo(SXSoundFileOverView& view) {
    if (!view.getFilePath())
        return {};
    const std::string key = SXGetSoundKey(view.getFilePath());
    if (const SoundInfo* known = getSoundInfos().find(key))
        return *known;
    // The file is opened only on a miss. A failure isn't stored, so the next question tries to
    // open it again.
    const ZKSoundFile* soundFile = view.getSoundFile();
    return soundFile ? getSoundInfos().insert(key, {soundFile->getDuration(), soundFile->getSampleRate()})
                     : SoundInfo();
}

} // namespace

void SXSoundFileOverView::initObject() {
    Inherited::initObject();
    const auto getGray = [](float level) { return ZKColor::colorWithRGB(level, level, level); };
    // The appearance is asked once, here; a later change of it doesn't reach these colors.
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    _backgroundColor = appearance->getControlBackgroundColor(ZKAppearance::TextField, true, false);
    _foregroundColor = appearance->getTextColor(ZKAppearance::TextField, true, false);
    _selectionBackgroundColor = ZKColor::colorWithRGB(0.5F, 0.5F, 1);
    _selectionForegroundColor = appearance->getSelectedTextColor(ZKAppearance::TextField, true);
    _cursorColor = ZKColor::colorWithRGB(0, 0, 0.5F);
    _waveformOverViewColor = getGray(0.3F);
    _waveformSplitFrontColor = getGray(0);
    _waveformSplitBackColor = getGray(1);
    _staffColor = getGray(0.6F);
    _barlineColor = getGray(0.4F);
}

// -- Archives

void SXSoundFileOverView::encodeWithCoder(ZKCoder* coder) {
    // The values are written without names, so their order is the format: initWithCoder has to
    // read the same sequence. The path of the sound isn't among them and must be set again after
    // decoding.
    Inherited::encodeWithCoder(coder);
    coder->encodeInt(_displayMode);
    for (float value : {_pixelsPerSecond, _selectedTimeRange.location, _selectedTimeRange.length,
                        _selectedPixelRange.location, _selectedPixelRange.length, _playCursorLocation})
        coder->encodeFloat(value);
    for (const ZKRef<ZKColor>& color :
         {_backgroundColor, _foregroundColor, _selectionBackgroundColor, _selectionForegroundColor, _cursorColor,
          _waveformOverViewColor, _waveformSplitFrontColor, _waveformSplitBackColor, _staffColor, _barlineColor})
        coder->encodeObject(color);
    coder->encodeInt(_pixelsPerThird);
    coder->encodeBool(_drawsBackground);
    coder->encodeBool(_drawsForeground);
}

void SXSoundFileOverView::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // A decoded view draws its picture within drawRect until somebody turns asynchronous loading
    // on.
    _loadsImagesAsynchronously = false;
    _displayMode = coder->decodeInt();
    for (float* value : {&_pixelsPerSecond, &_selectedTimeRange.location, &_selectedTimeRange.length,
                         &_selectedPixelRange.location, &_selectedPixelRange.length, &_playCursorLocation})
        *value = coder->decodeFloat();
    for (ZKRef<ZKColor>* color :
         {&_backgroundColor, &_foregroundColor, &_selectionBackgroundColor, &_selectionForegroundColor, &_cursorColor,
          &_waveformOverViewColor, &_waveformSplitFrontColor, &_waveformSplitBackColor, &_staffColor, &_barlineColor}) {
        *color = coder->decodeObjectOfKind<ZKColor>();
        // The key of a picture reads the pixel value of its colors without a check for null, so a
        // color that is missing in the archive becomes black.
        if (!*color)
            *color = ZKColor::blackColor();
    }
    _pixelsPerThird = coder->decodeInt();
    _drawsBackground = coder->decodeBool();
    _drawsForeground = coder->decodeBool();
}

// -- The sound

void SXSoundFileOverView::setFilePath(ZKFilePath* path) {
    // The open file belongs to the former path; letting go of it makes getSoundFile open the new
    // one on demand. Neither the size nor the display is updated here.
    _filePath = path;
    _soundFile = nullptr;
}

ZKSoundFile* SXSoundFileOverView::getSoundFile() {
    // A file that couldn't be opened leaves the member null, so each further call tries, and logs,
    // again.
    if (!_soundFile && _filePath) {
        _soundFile = ZKSoundFile::soundFileWithPath(_filePath);
        if (!_soundFile)
            ZKLog("Cannot read soundfile %@", _filePath->getPosixPath());
    }
    return _soundFile;
}

double SXSoundFileOverView::getDuration() { return findSoundInfo(*this).duration; }
double SXSoundFileOverView::getSampleRate() { return findSoundInfo(*this).sampleRate; }
void SXSoundFileOverView::purgeFileInfoCaches() { getSoundInfos().clear(); }

// An exception from the reader ends here as a log entry and null, so that it doesn't pass through
// drawing code, which gets here by way of hasNotes.
ZKDictionary* SXSoundFileOverView::getAnalysis(ZKFilePath* path) {
    try {
        return SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path);
    } catch (ZKException* exception) {
        ZKLog("Cannot read the notes of %@: %@", path->getPosixPath(), exception->getReason());
        return nullptr;
    }
}

bool SXSoundFileOverView::hasNotes() {
    // The mode is tested first, so the plain waveform doesn't cause the analysis to be read.
    return _filePath && _displayMode != Waveform && SXMidiFileFromSxdReader::hasNotes(getAnalysis(_filePath));
}

double SXSoundFileOverView::getTimeOffset() {
    return _filePath && _displayMode != Waveform ? SXMidiFileFromSxdReader::getTimeOffset(getAnalysis(_filePath)) : 0;
}

// -- How it is shown

void SXSoundFileOverView::setDisplayMode(int32_t mode) {
    // Requests still in the queue carry the former mode and would draw pictures that this view no
    // longer wants.
    cancelImageRequests();
    _displayMode = mode;
    setNeedsDisplay();
}

void SXSoundFileOverView::setColor(ZKRef<ZKColor>& member, ZKColor* color) {
    // Null is refused because the picture key dereferences the colors.
    ZKAssert(color);
    member = color;
}

void SXSoundFileOverView::sizeToFit() {
    // 12.5 s at 40 pixels per second become 500 wide. Without a path the width stays as it is.
    const float width = _filePath ? static_cast<float>(getDuration()) * _pixelsPerSecond : getFrame().width;
    setFrameSize({width, getFrame().height});
}

void SXSoundFileOverView::drawRect(ZKRect) {
    ZKGraphicsContext* context = getGraphicsContext();
    context->setColor(_backgroundColor);
    if (_drawsBackground)
        context->fillRect(getBounds());
    if (!_drawsForeground)
        return;
    // The selection goes first, so that the waveform is drawn over it and stays visible.
    drawSelection(context);
    if (_filePath)
        drawImage();
}

void SXSoundFileOverView::drawSelection(ZKGraphicsContext* context) {
    const ZKRect bounds = getBounds();
    const auto drawCursor = [&](float x) {
        context->setColor(_cursorColor);
        context->fillRect({std::trunc(x), 0, 1, bounds.height});
    };
    // A play cursor takes the place of the selection: while there is one, neither the range nor
    // the insertion mark is drawn.
    if (_playCursorLocation != noPlayCursor)
        return drawCursor(_playCursorLocation);
    const auto [location, length] = _selectedPixelRange;
    if (length == 0) {
        // A selection without length is a mark one pixel wide, shown only where it fits: in a view
        // 200 wide, 199 is drawn and 199.5 isn't.
        if (location >= 0 && location <= bounds.width - 1)
            drawCursor(location);
        return;
    }
    // Cut to the view: a range from -10 with length 30 is filled from 0 to 20.
    const ZKRect selected = ZKIntersectionRect(bounds, {location, 0, length, bounds.height});
    if (selected.width > 0 && selected.height > 0) {
        context->setColor(_selectionBackgroundColor);
        context->fillRect(selected);
    }
}

void SXSoundFileOverView::drawImage() {
    const ZKRect bounds = getBounds();
    // Leaves the strip without a waveform for now. For a sound that can't be read imageDidLoad
    // isn't called, so a failure doesn't lead to an endless round of redrawing and asking.
    if (_loadsImagesAsynchronously && !isImageCached(bounds.height, _pixelsPerSecond)) {
        requestImage(bounds.height, _pixelsPerSecond);
        return;
    }
    if (ZKImage* image = getImage(bounds.height, _pixelsPerSecond))
        image->compositeRectToPoint(bounds, {0, 0});
    else
        ZKLog("SXSoundFileOverView::drawRect(): No image to draw");
}

// -- Pictures

SXOverviewRequest SXSoundFileOverView::getImageRequest(float height, float pixelsPerSecond) {
    // Without notes the mode falls back to Waveform, which gives the same key as a plain waveform
    // and so shares its picture. Callers check the path first, as the request can't do without
    // one.
    return {.path = _filePath,
            .height = height,
            .maximumWidth = _maximumImageWidth,
            .look = {.displayMode = hasNotes() ? _displayMode : Waveform,
                     .pixelsPerSecond = pixelsPerSecond,
                     .pixelsPerThird = _pixelsPerThird,
                     .waveformColor = _waveformOverViewColor,
                     .noteWaveformColor = _waveformSplitFrontColor,
                     .noteWaveformEdgeColor = _waveformSplitBackColor,
                     .staffColor = _staffColor,
                     .barlineColor = _barlineColor}};
}

bool SXSoundFileOverView::isImageCached(float height, float pixelsPerSecond) {
    // Asking counts as use, so the picture moves to the end that is dropped last.
    return _filePath && SXOverviewPictures::getShared().contains(getImageRequest(height, pixelsPerSecond));
}

ZKImage* SXSoundFileOverView::getImage(float height, float pixelsPerSecond) {
    return _filePath ? SXOverviewPictures::getShared().getPicture(getImageRequest(height, pixelsPerSecond)) : nullptr;
}

void SXSoundFileOverView::requestImage(float height, float pixelsPerSecond) {
    // The queue holds a reference to the view until its turn has come or the requests are
    // forgotten.
    if (_filePath)
        SXOverviewPictures::getShared().drawLater(getImageRequest(height, pixelsPerSecond), this);
}

void SXSoundFileOverView::imageDidLoad(const SXOverviewRequest& request) {
    setNeedsDisplay();
    // The mode reported is the one drawn, which is Waveform for a sound without notes even if the
    // view is set to another.
    ZKDictionary* userInfo = ZKDictionary::createWithObjectsAndKeys(
        request.path, "path"_zk, ZKNumber::createWithFloat(request.height), "height"_zk,
        ZKNumber::createWithFloat(request.look.pixelsPerSecond), "pixelsPerSecond"_zk,
        ZKNumber::createWithInt(request.look.displayMode), "displayMode"_zk, nullptr);
    // At once: one that waits would take the place of that for the sound before.
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXSoundFileOverViewDidLoadImageNotification"_zk, this,
                                                               userInfo, ZKPostNow);
}

// The queue is shared, so the waiting requests of other views go too; such a view asks again when
// it next draws.
void SXSoundFileOverView::cancelImageRequests() { SXOverviewPictures::getShared().forgetRequests(); }

void SXSoundFileOverView::setMaximumImageWidth(float width) {
    // Pictures cut off at 1000 go when the limit rises to 4000, and are drawn anew when needed;
    // those that were complete stay.
    SXOverviewPictures::getShared().dropTruncatedPictures(width);
    _maximumImageWidth = width;
}

// Empties the store for all views, but leaves the queued requests, which will fill it again.
void SXSoundFileOverView::purgeImageCache() { SXOverviewPictures::getShared().clear(); }
