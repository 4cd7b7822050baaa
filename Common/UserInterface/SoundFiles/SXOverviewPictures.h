#pragma once

#include "Common/UserInterface/SoundFiles/SXOverviewPainter.h"
#include "Common/UserInterface/SoundFiles/SXRecentValues.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <deque>

class SXSoundFileOverView;

/// Which picture a view wants.
struct SXOverviewRequest {
    ZKRef<ZKFilePath> path;
    float height = 0;
    float maximumWidth = 0;
    SXOverviewLook look;

    std::string getKey() const;
};

/// The pictures of sounds that were shown last, for all views that show them. Those that are missing are drawn when the
/// application is idle, one after the other, so that a long list of sounds can be scrolled at once.
class SXOverviewPictures {
public:
    static SXOverviewPictures& getShared();

    bool contains(const SXOverviewRequest& request) { return _pictures.find(request.getKey()); }
    /// Drawn at once when it is missing. Null for a sound that can't be read.
    ZKImage* getPicture(const SXOverviewRequest& request);
    /// The view hears when it is there. A sound that is waited for already isn't taken again.
    void drawLater(const SXOverviewRequest& request, SXSoundFileOverView* view);
    void forgetRequests();
    /// Lets go of those that are narrower, and would not be if they had not been cut off.
    void dropTruncatedPictures(float width);
    void clear() { _pictures.clear(); }

private:
    struct Picture {
        ZKRef<ZKImage> image;
        bool isTruncated = false;
    };
    struct Waiting {
        SXOverviewRequest request;
        ZKRef<SXSoundFileOverView> view; ///< may have left its window meanwhile
    };

    static Picture draw(const SXOverviewRequest& request);
    void awaitNext();
    void drawNext();

    SXRecentValues<Picture> _pictures{100};
    std::deque<Waiting> _waiting;
    ZKRef<ZKTimer> _timer;
};
