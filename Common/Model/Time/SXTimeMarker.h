#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

class SXTimeTrack;

/// Which of its two positions a marker keeps when the bar map changes.
enum SXTimeMarkerBase : int32_t {
    SXTimeMarkerInSeconds,
    SXTimeMarkerInQuanta,
};

/// A named range on the timeline of an arrangement.
class SXTimeMarker : public ZKModelObject {
    ZK_OBJECT(SXTimeMarker, ZKModelObject)
public:
    static ZKModelObjectChangeKind* timeMarkerDidChangeKind();

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;

    /// Not retained. The time track sets it.
    void setTimeTrack(SXTimeTrack* timeTrack) { _timeTrack = timeTrack; }
    SXTimeTrack* getTimeTrack() const { return _timeTrack; }

    // -- Stored values. Each setter can be undone and tells of the change.

    void _setTitle(ZKString* title);
    ZKString* getTitle() const { return _title; }
    void _setStartTime(double time);
    void _setEndTime(double time);
    void _setStartQuanta(int32_t quanta);
    int32_t getStartQuanta() const { return _startQuanta; }
    void _setEndQuanta(int32_t quanta);
    void _setBase(SXTimeMarkerBase base);
    SXTimeMarkerBase getBase() const { return _base; }

    // -- Positions. A marker in quanta needs its time track.

    double getStartTime() const;
    double getEndTime() const;
    /// These store quanta or seconds, as the marker's base says.
    void setStartPositionQuanta(int32_t quanta);
    void setEndPositionQuanta(int32_t quanta);

    /// Adds a number when another marker of the time track has that title; "Marker" without one.
    void setUniqueTitle(ZKString* title);

private:
    template <auto Setter, class Member, class Value>
    void change(Member& member, const Value& value);
    double getTimeForQuanta(int32_t quanta) const;

    SXTimeTrack* _timeTrack = nullptr;
    ZKRef<ZKString> _title;
    double _startTime = 0;
    double _endTime = 0;
    int32_t _startQuanta = 0;
    int32_t _endQuanta = 0;
    SXTimeMarkerBase _base = SXTimeMarkerInQuanta;
};
