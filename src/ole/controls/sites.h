// The interfaces by which an embedded object calls the place that it lies in.
//
// An object may keep them longer than it should. So they are an object of their own, which the control leaves at its end: from then on
// they answer E_FAIL.

#pragma once

#include "platform/counted.h"
#include "toolkit/embedding.h"

class KZROICONTROL;

namespace ole {

// `QueryInterface` finds all others: in place, frame, advise sink, control site, ambient properties.
class ObjectSite : public IOleClientSite {
public:
    virtual IOleInPlaceSite* inPlaceSite() = 0;   // these are borrowed
    virtual IOleInPlaceFrame* frame() = 0;
    virtual IOleInPlaceUIWindow* documentWindow() = 0;
    virtual IOleUILinkContainer* links() = 0;
    virtual IAdviseSink* adviseSink() = 0;
    virtual IDispatch* eventSink() = 0;
    virtual IPropertyNotifySink* propertySink() = 0;
    virtual void leave() = 0;   // the control ends

protected:
    ~ObjectSite() = default;
};
ObjectSite* newObjectSite(KZROICONTROL& control);   // null without memory

}   // namespace ole
