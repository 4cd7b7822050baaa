#pragma once

#include "ZKFoundation/ZKFoundation.h"

class ZKTimer;
template <class Object>
class ZKNotificationTable;

/// Hears what goes wrong while sound is played or recorded, and tells the user as soon as that keeps nothing back.
class SXSoundProblems : public ZKObject {
    ZK_OBJECT(SXSoundProblems, ZKObject)
public:
    SXSoundProblems();
    ~SXSoundProblems() override;
    void handleNotification(ZKNotification* notification) override;

private:
    static const ZKNotificationTable<SXSoundProblems>& getNotifications();
    void addRecordingProblem(ZKNotification* told);
    void tellOfRecordingProblems();
    void tellOfRecordingProblemsLater(double delay);
    void tellOfUnderrun();
    void askAboutUnderrun();

    const ZKRef<ZKTimer> _underrunTimer; ///< waits for the time to tell of one
    const ZKRef<ZKTimer> _recordingProblemTimer;
    ZKRef<ZKList> _recordingProblems = ZKNew<ZKList>(); ///< of which the user is to be told
    const ZKRef<ZKList> _openTexts = ZKNew<ZKList>();   ///< of messages that he has not answered
};
