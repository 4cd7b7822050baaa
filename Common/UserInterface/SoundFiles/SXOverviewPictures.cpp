/*
 * Draws the pictures of sounds and keeps the latest, so that views showing one sound in the same
 * look share an image. A request becomes a text key; getPicture looks it up and draws on a miss,
 * while drawLater queues the request for a timer that takes one per tick. By the time a view hears
 * through imageDidLoad, its picture is in the store.
 */
#include "Common/UserInterface/SoundFiles/SXOverviewPictures.h"

#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSoundKey.h"
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

// The maximum width isn't part of the key, so a picture that was cut off is still found after the
// limit has changed; dropTruncatedPictures deals with that. Any new setting that alters the
// drawing must go in here, or a picture in the old look is returned.
std::string SXOverviewRequest::getKey() const {
    const ZKString* shape =
        ZKString::createWithFormat("-%f-%f-%d-%d", height, look.pixelsPerSecond, look.displayMode, look.pixelsPerThird);
    std::string text = SXGetSoundKey(path) + shape->getUTF8String();
    for (const ZKRef<ZKColor>& color :
         {look.waveformColor, look.noteWaveformColor, look.noteWaveformEdgeColor, look.staffColor, look.barlineColor})
        text += "-" + std::to_string(color->getPixelColor());
    return text;
}

SXOverviewPictures& SXOverviewPictures::getShared() {
    static SXOverviewPictures* pictures = nullptr;
    if (!pictures) {
        pictures = new SXOverviewPictures;
        ZKTask::getCurrentTask()->addExitHandler([](void*) { delete std::exchange(pictures, nullptr); }, nullptr);
    }
    return *pictures;
}

// -- Drawing

ZKImage* SXOverviewPictures::getPicture(const SXOverviewRequest& request) {
    const std::string key = request.getKey();
    if (const Picture* known = _pictures.find(key))
        return known->image;
    const Picture picture = draw(request);
    // A failed drawing isn't stored, so the next call tries again.
    return picture.image ? _pictures.insert(key, picture).image : nullptr;
}

SXOverviewPictures::Picture SXOverviewPictures::draw(const SXOverviewRequest& request) {
    const bool canLook = ZKCanLookInto(request.path->getDirectory());
    const ZKRef<ZKSoundFile> soundFile = canLook ? ZKSoundFile::soundFileWithPath(request.path) : nullptr;
    if (!soundFile) {
        ZKLog("Canot read soundfile to render waveform image %@", request.path->getPosixPath());
        return {};
    }
    constexpr double roomForLastNote = 20;
    const SXOverviewLook& look = request.look;
    ZKDictionary* analysis = nullptr;
    double width = soundFile->getDuration() * look.pixelsPerSecond;
    if (look.displayMode != SXSoundFileOverView::Waveform) {
        analysis = SXSoundFileOverView::getAnalysis(request.path);
        // 10 s at 50 pixels per second with an offset of 0.5 s give 500 - 25 + 20 = 495.
        width -= SXMidiFileFromSxdReader::getTimeOffset(analysis) * look.pixelsPerSecond;
        width = std::max(width, 1.0) + roomForLastNote;
    }
    const bool isTruncated = width > request.maximumWidth;
    // std::clamp needs a lower bound that isn't above the upper one, hence the inner max for
    // limits below 1.
    const auto shownWidth = static_cast<float>(std::clamp<double>(width, 1, std::max(request.maximumWidth, 1.0F)));
    ZKImage* image = ZKImage::createWithSize(shownWidth, request.height);
    if (!image)
        return {};
    image->lockFocus();
    const ZKScopeExit end([&] { image->unlockFocus(); });
    SXOverviewPainter(look, soundFile, analysis).draw(image->getSize());
    return {image, isTruncated};
}

void SXOverviewPictures::dropTruncatedPictures(float width) {
    _pictures.eraseIf(
        [&](const Picture& picture) { return picture.isTruncated && picture.image->getSize().width < width; });
}

// -- Later

void SXOverviewPictures::drawLater(const SXOverviewRequest& request, SXSoundFileOverView* view) {
    if (std::ranges::any_of(_waiting, [&](const Waiting& other) { return other.request.path->isEqual(request.path); }))
        return;
    _waiting.push_back({request, view});
    if (!_timer)
        awaitNext();
}

void SXOverviewPictures::awaitNext() {
    _timer = ZKTimer::scheduledTimerWithFunction([](void*) { getShared().drawNext(); }, nullptr, 0.01, false);
}

void SXOverviewPictures::drawNext() {
    _timer = nullptr;
    if (_waiting.empty())
        return;
    const Waiting next = std::move(_waiting.front());
    _waiting.pop_front();
    // The timer is set before drawing, so a drawLater called from imageDidLoad finds it and
    // doesn't start a second one.
    if (!_waiting.empty())
        awaitNext();
    if (getPicture(next.request))
        next.view->imageDidLoad(next.request);
}

void SXOverviewPictures::forgetRequests() {
    // Emptying the member lets the next drawLater start a timer again.
    if (const ZKRef<ZKTimer> timer = std::exchange(_timer, nullptr))
        timer->invalidate();
    _waiting.clear();
}
