#pragma once

class SXTimeTrack;

/// An editor in which the user puts the bars of a recording in their places. It keeps them as they were before.
class SXSavedTimeTrack {
public:
    /// Null while nothing is edited.
    virtual SXTimeTrack* getSavedTimeTrack() = 0;

protected:
    ~SXSavedTimeTrack() = default;
};
