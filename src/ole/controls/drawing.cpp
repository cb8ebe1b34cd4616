// How an object looks, and how large it is.
//
// On the screen a document is drawn once and kept as a bitmap until it changes. A page gets the object itself, as sharp as it can be. A
// control has a window of its own at run time, and is drawn here only in design mode.

#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "ole/controls/wait_pointer.h"
#include "platform/meanwhile.h"
#include "toolkit/contexts.h"
#include "toolkit/embedding/pictures.h"
#include "toolkit/metafile.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;
using namespace platform::embedding;

namespace {

// Draws a control's object and keeps its size in step with the place that the site gives it.
// draw() sends printers and metafiles straight to OleDraw; for the screen it gets the view through
// adviseView, lets updateExtent settle a control's size, and copies the kept bitmap, which
// drawPicture makes anew when it is old or has another size. updateExtent compares rectangles and
// calls pushExtent, which tells the object and falls back on computeNaturalRectangle when the
// object wants another size. drawnFormat, set by adviseView and resetIconCache, decides which
// aspect is measured and drawn.
bool haveSameSize(const RECT& one, const RECT& other) {
    return one.width() == other.width() && one.height() == other.height();
}

void fillGround(HDC context, const RECT& place) {
    const HBRUSH ground = CreateSolidBrush(GetBkColor(context));
    FillRect(context, &place, ground);
    DeleteObject(ground);
}

// What the object looks like, on the ground that the target has. 0 without memory.
HBITMAP drawPicture(IViewObject* view, uint32_t aspect, HDC target, SIZE size) {
    // The bitmap is the caller's to delete. A failure of Draw isn't told: the bitmap then shows
    // the ground and whatever was drawn until then.
    const HBITMAP bitmap = CreateCompatibleBitmap(target, size.cx, size.cy);
    if (!bitmap) return 0;
    const platform::OnBitmap context(target, bitmap);
    const RECT all{0, 0, size.cx, size.cy};
    // Has to come before fillGround, which takes its colour from the context it fills.
    SetBkColor(context, GetBkColor(target));
    fillGround(context, all);
    callOutside(E_UNEXPECTED, [&] { return view->Draw(aspect, context, &all); });
    return bitmap;
}

}   // namespace

int32_t KZROICONTROL::siteRectangles(RECT* position, RECT* visible) {
    if (const int32_t failed = scrolledRectangle(position)) return failed;
    if (const int32_t failed = clippingRectangle(visible)) return failed;
    // The size stays and the corner moves to 0: {100, 50, 300, 150} becomes {0, 0, 200, 100}.
    if (isControl && !usesDocumentWindow()) {   // it lies in a window of its own
        *position = {0, 0, position->width(), position->height()};
        *visible = {0, 0, visible->width(), visible->height()};
    }
    return done;
}

void KZROICONTROL::resetIconCache() {
    const Counted<IOleObject> own = object;
    drawnFormat = {0, DVASPECT_CONTENT, -1, TYMED_NULL};
    if (displayType != display_icon) return;
    drawnFormat = {CF_METAFILEPICT, DVASPECT_ICON, -1, TYMED_MFPICT};
    const FORMATETC icon = drawnFormat;
    const auto data = query<IDataObject>(own.get());
    STGMEDIUM medium;
    // Asked only to find out whether the object can supply an icon, so the medium is released at
    // once. If it can, nothing needs to be put in its cache.
    if (data && callOutside(E_UNEXPECTED, [&] { return data->GetData(&icon, &medium); }) >= 0) {
        ReleaseStgMedium(&medium);
        return;
    }
    GUID classId;
    if (!own || own->GetUserClassID(&classId) < 0) return;
    const auto cache = query<IOleCache>(own.get());
    medium = {};
    medium.memory = cache ? OleGetIconOfClass(classId, nullptr, 1) : 0;
    medium.kind = medium.memory ? TYMED_MFPICT : TYMED_NULL;
    if (!medium.memory) return;
    // ADVF_NODATA makes room in the cache without asking the object for a picture, and
    // SetCachedData then fills it with the icon of the class. The last argument, 1, hands the
    // medium over to the cache, but only on success; after a failure it is still ours and is
    // released below.
    const HRESULT result = callOutside(E_UNEXPECTED, [&] {
        const HRESULT failed = cache->Cache(&icon, ADVF_NODATA | ADVF_PRIMEFIRST | ADVF_ONLYONCE, nullptr);
        return failed < 0 ? failed : cache->SetCachedData(&icon, &medium, 1);
    });
    if (result < 0) ReleaseStgMedium(&medium);
}

void KZROICONTROL::adviseView() {
    // An existing view has been advised already, so this does its work once per view and leaves
    // drawnFormat alone on later calls.
    if (view || !object) return;
    view = query<IViewObject>(object.get());
    const Counted<IViewObject> own = view;
    if (!own) return;
    drawnFormat = {0, DVASPECT_CONTENT, -1, TYMED_ISTORAGE};
    callOutside(E_UNEXPECTED,
                [&] { return own->SetAdvise(DVASPECT_CONTENT, ADVF_PRIMEFIRST, objectSite->adviseSink()); });
}

int32_t KZROICONTROL::computeNaturalRectangle() {
    constexpr SIZE usual{7620, 5080};   // 3 by 2 inches
    const Counted<IOleObject> own = object;
    // Outside design mode, only natural_size needs the object's own measure; naturalRectangle
    // otherwise stays as it was.
    if ((!isDesigned && sizeMode != natural_size) || !own) return done;
    const HeldControl held(*this);
    SIZE extent;
    callOutside(E_UNEXPECTED, [&] { return own->GetExtent(drawnFormat.aspect, &extent); });
    // A control that has no size yet gets the usual one, side by side: 0 by 2000 becomes 7620 by
    // 2000. It is told so, to agree with the rectangle computed below.
    if (isControl && isDesigned && (extent.cx < 1 || extent.cy < 1)) {
        if (extent.cx < 1) extent.cx = usual.cx;
        if (extent.cy < 1) extent.cy = usual.cy;
        callOutside(E_UNEXPECTED, [&] { return own->SetExtent(drawnFormat.aspect, &extent); });
    }
    RECT position, visible;
    if (const int32_t failed = siteRectangles(&position, &visible)) return failed;
    const SIZE size = pixelsOf(extent);
    // The corner comes from the site and the size from the object. With the corner at 10, 20 and
    // 300 by 200 pixels, this is {10, 20, 310, 220}.
    naturalRectangle = {position.left, position.top, position.left + size.cx, position.top + size.cy};
    // Here the object fills the place that the site gives, so the site isn't told of a natural
    // size.
    if (sizeMode && !isControl) {
        objectRectangle = position;
        return done;
    }
    objectRectangle = naturalRectangle;
    // The site gets a copy, since its code may lead to changes of naturalRectangle during the
    // call.
    const RECT told = naturalRectangle;
    askSite(*this, &IROIControlSite::NaturalSize, &told);
    return done;
}

int32_t KZROICONTROL::pushExtent() {
    const Counted<IOleObject> own = object;
    if (displayType == display_icon || !own) return done;
    const HeldControl held(*this);
    const platform::Meanwhile busy(isBusy, true);
    // An object that isn't running refuses SetExtent, so it is started first.
    if (!OleIsRunning(own.get())) {
        const WaitPointer wait;
        OleRun(own.get());
    }
    const SIZE wanted = unitsOf({objectRectangle.width(), objectRectangle.height()});
    // Only a control is asked what it made of the size. For other objects this stays equal to
    // `wanted`, and they count as agreeing.
    SIZE answered = wanted;
    const RECT place = objectRectangle;
    callOutside(E_UNEXPECTED, [&] {
        own->SetExtent(drawnFormat.aspect, &wanted);
        objectSite->inPlaceSite()->OnPosRectChange(&place);
        if (isControl) own->GetExtent(drawnFormat.aspect, &answered);
        // Updating waits until the size is agreed. After a different answer the rectangle is
        // computed anew instead, and extent_differs tells draw() to begin again.
        return answered == wanted ? own->Update() : S_OK;
    });
    if (answered != wanted) computeNaturalRectangle();
    becomeCurrent();
    return answered == wanted ? int32_t{done} : extent_differs;
}

int32_t KZROICONTROL::updateExtent() {
    if (!inPlace.isUiActive && !isControl) return done;
    const HeldControl held(*this);
    RECT position, visible;
    if (const int32_t failed = siteRectangles(&position, &visible)) return failed;
    bool isChanged = position != objectRectangle;
    // objectRectangle may be up to date while the control's window has another size. Only sizes
    // are compared here, not corners.
    if (isControl && IsWindow(inPlace.window)) {
        const RECT window = platform::windowPlace(inPlace.window);
        isChanged |= !haveSameSize(window, position);
    }
    // The first rectangle is just noted, without telling the object, unless isResized asks for
    // that.
    if (objectRectangle == RECT{} && !isResized) {
        objectRectangle = position;
        return done;
    }
    if (!isChanged) return done;
    isResized = false;
    // Set before pushExtent, which reads the wanted size from it.
    objectRectangle = position;
    return pushExtent();
}

int32_t KZROICONTROL::draw(const ROIDRAWINFO& info) {
    // An object that is active in place shows itself. isDrawing turns back calls that come in
    // while this one runs, since the object's code can lead here again.
    if (inPlace.isUiActive || isDrawing) return done;
    const HeldControl held(*this);
    const platform::Meanwhile drawing(isDrawing, true);

    // These get the drawing itself, not a bitmap, and leave the kept picture untouched.
    if (const int32_t technology = GetDeviceCaps(info.context, TECHNOLOGY);
        technology == DT_RASPRINTER || technology == DT_METAFILE) {
        OleDraw(object.get(), drawnFormat.aspect, info.context, &info.rectangle);
        becomeCurrent();
        return done;
    }
    RECT target = info.rectangle;
    // Drawn from the corner at its own size, however large the given rectangle is.
    if (sizeMode == natural_size && !isControl) {
        if (naturalRectangle.isEmpty()) computeNaturalRectangle();
        target = {0, 0, naturalRectangle.width(), naturalRectangle.height()};
    }
    adviseView();
    const Counted<IViewObject> own = view;
    if (!own) {
        fillGround(info.context, info.rectangle);   // what was here is gone
        return done;
    }
    if (isControl) {
        const int32_t result = updateExtent();
        if (result == extent_differs) {   // drawn again in the size that it wants
            // Cleared before the sink is told, so that a draw() which follows from OnViewChange
            // isn't turned back at the top.
            isDrawing = false;
            objectSite->adviseSink()->OnViewChange(drawnFormat.aspect, 0);
            return done;
        }
        resetIconCache();
        // At run time the control's own window shows it, so it is only brought up to date and no
        // bitmap is made.
        if (!isDesigned) {
            const Counted<IOleObject> updated = object;
            if (updated) callOutside(E_UNEXPECTED, [&] { return updated->Update(); });
            becomeCurrent();
            return done;
        }
    }
    const SIZE size{target.width(), target.height()};
    // pictureSize is noted even if no bitmap can be made afterwards; the next call then tries
    // again because `picture` is 0.
    if (isPictureOld || size != pictureSize) {
        if (picture) DeleteObject(std::exchange(picture, 0));
        pictureSize = size;
        isPictureOld = false;
    }
    if (!picture && !target.isEmpty()) {
        const HBITMAP made = drawPicture(own.get(), drawnFormat.aspect, info.context, size);
        becomeCurrent();
        // Drawing ran the object's code. If `view` is another one by now, the bitmap shows the
        // wrong object and must not be kept.
        if (view.get() != own.get()) {   // a script has taken the object away
            DeleteObject(made);
            return done;
        }
        picture = made;
    }
    // The picture doesn't fill the rectangle exactly, so the ground is painted first.
    if (target != info.rectangle) fillGround(info.context, info.rectangle);
    if (picture)
        BitBlt(info.context, target.left, target.top, size.cx, size.cy, platform::OnBitmap(info.context, picture), 0, 0,
               SRCCOPY);
    return done;
}
