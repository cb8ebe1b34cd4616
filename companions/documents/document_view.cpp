// What a document shows and hands out: on the screen its last picture, elsewhere one in as many pixels as are needed.

#include <algorithm>
#include <cmath>

#include "document.h"
#include "platform/global.h"
#include "platform/within_memory.h"
#include "toolkit/clipboard_text.h"
#include "toolkit/metafile.h"
#include "toolkit/user.h"

using namespace documents;

namespace {

// Serves what windows ask of a document: pictures, sizes, data and the clipboard's text. A picture
// comes by one of two ways. On a screen, Draw orders a new one through show without waiting and
// draws the last that came; for paper and metafiles, picture starts the process if need be and
// waits for its answer. Both go by content_.shown, the visible part in twips, which the extents
// read and set in hundredths of a millimetre. The document itself is handed out from the bytes
// while they are current and in the open format, otherwise fetched from the process.
constexpr int32_t units_per_inch = 2540;        // hundredths of a millimetre
constexpr int32_t page_pixels_per_inch = 288;   // of pictures that are kept: sharp on paper
constexpr double most_page_pixels = 24e6;       // beyond that they get coarser
constexpr char open_document[] = "Star Embed Source (XML)";

// Multiplies in 64 bits, as the product soon exceeds 32. The division drops the fraction, so going
// there and back can lose a twip: 1000 twips give 1763 units, and these give 999 twips.
int32_t unitsOf(int32_t twips) {
    return static_cast<int32_t>(int64_t{twips} * units_per_inch / twips_per_inch);
}
int32_t twipsOf(int32_t units) {
    return static_cast<int32_t>(int64_t{units} * twips_per_inch / units_per_inch);
}

// Both sides shrink by the root of the excess, which keeps the proportions and brings the area
// down to the limit. A square of 20 inches would have 5760 pixels a side, 33 million in all, and
// gets 4898 instead. The inner maximum avoids a division by zero for an empty part, the outer ones
// keep at least one pixel a side.
SIZE pagePixels(const RECT& part) {
    const double width = double{page_pixels_per_inch} * part.width() / twips_per_inch;
    const double height = double{page_pixels_per_inch} * part.height() / twips_per_inch;
    const double coarser = std::min(1.0, std::sqrt(most_page_pixels / std::max(1.0, width * height)));
    return {std::max(1, static_cast<int32_t>(width * coarser)), std::max(1, static_cast<int32_t>(height * coarser))};
}

// Rows of 32-bit pixels need no padding, so the pixels can be passed as they are. HALFTONE
// averages pixels when the picture is shrunk; the default mode would drop whole rows, and thin
// lines and letters with them.
void drawPixels(HDC context, const RECT& bounds, const void* pixels, SIZE size) {
    const BITMAPINFOHEADER header{sizeof header, size.cx, -size.cy, 1, 32, BI_RGB, 0, 0, 0, 0, 0};   // from the top
    SetStretchBltMode(context, HALFTONE);
    StretchDIBits(context, bounds.left, bounds.top, bounds.width(), bounds.height(), 0, 0, size.cx, size.cy, pixels,
                  &header, DIB_RGB_COLORS, SRCCOPY);
}

}   // namespace

// ---- on the screen

void Document::show(SIZE pixels, const RECT& part) {
    // Repeated drawing comes here with the same values, which must not order the same picture
    // again. Without a process nothing is noted as asked, so the same call counts once there is
    // one.
    if (!running_ || pixels.cx < 1 || pixels.cy < 1 || (pixels == askedSize_ && part == askedPart_)) return;
    askedSize_ = pixels;
    askedPart_ = part;
    running_->tell({Kind::view, 0, {pixels.cx, pixels.cy, part.left, part.top, part.width(), part.height()}});
}

// Stretches by the size of the picture that is there, not by the size last asked for, since the
// answer to that may still be on its way. False means that nothing was drawn.
bool Document::drawScreen(HDC context, const RECT& bounds) const {
    if (screen_.empty()) return false;
    drawPixels(context, bounds, screen_.data(), screenSize_);
    return true;
}

HRESULT Document::Draw(uint32_t aspect, HDC context, const RECT* bounds) {
    if (aspect != DVASPECT_CONTENT) return DV_E_FORMATETC;
    if (!bounds) return E_INVALIDARG;
    const Counted<IOleObject> held(this);
    return withinMemory(E_OUTOFMEMORY, [&] {
        // A scale other than 0 takes the way of the screen, 0 that of paper and metafiles.
        if (const int32_t scale = platform::pixelScale(context)) {
            POINT corners[] = {{bounds->left, bounds->top}, {bounds->right, bounds->bottom}};
            // The bounds are in the context's logical units, but pictures are ordered in device
            // pixels. An axis may run backwards there, hence the absolute values below.
            LPtoDP(context, corners, 2);
            const SIZE pixels{std::abs(corners[1].x - corners[0].x) * scale,
                              std::abs(corners[1].y - corners[0].y) * scale};
            // It may be drawn in several sizes, so the largest counts.
            if (!inPlace_ && (pixels.cx > askedSize_.cx || pixels.cy > askedSize_.cy)) show(pixels, content_.shown);
            return drawScreen(context, *bounds) ? S_OK
                                                : OLE_E_BLANK;   // the window still has the picture that was kept
        }
        Pixels pixels;
        const HRESULT result = picture(&pixels);
        if (result >= 0) drawPixels(context, *bounds, pixels.row(0), {pixels.width(), pixels.height()});
        return result;
    });
}

HRESULT Document::SetAdvise(uint32_t aspect, uint32_t, IAdviseSink* sink) {
    viewAspect_ = aspect;
    viewSink_ = Counted(sink);
    return S_OK;
}

HRESULT Document::Advise(IAdviseSink* sink, uint32_t* connection) {
    // A later sink takes the place of the earlier one. Every connection gets the number 1, so
    // Unadvise needn't look at the number.
    objectSink_ = Counted(sink);
    *connection = 1;
    return S_OK;
}

HRESULT Document::Unadvise(uint32_t) {
    objectSink_ = {};
    return S_OK;
}

HRESULT Document::DAdvise(const FORMATETC*, uint32_t, IAdviseSink* sink, uint32_t* connection) {
    dataSink_ = Counted(sink);
    *connection = 1;
    return S_OK;
}

HRESULT Document::DUnadvise(uint32_t) {
    dataSink_ = {};
    return S_OK;
}

HRESULT Document::GetUserType(uint32_t, BSTR* out) {
    *out = nullptr;
    return E_NOTIMPL;   // the registry tells
}

// Tells the container that a new size calls for a new picture rather than a stretched one, which
// fits SetExtent: it changes how much is shown.
HRESULT Document::GetMiscStatus(uint32_t, uint32_t* out) {
    *out = OLEMISC_RECOMPOSEONRESIZE;
    return S_OK;
}

// ---- sizes

HRESULT Document::GetExtent(uint32_t, SIZE* out) {
    *out = {};
    // Starting the process waits, and the window may let go of the object meanwhile; this
    // reference keeps it alive until the return.
    const Counted<IOleObject> held(this);
    if (content_.shown.isEmpty())
        if (const HRESULT result = withinMemory(E_OUTOFMEMORY, [&] { return run(); }); result < 0) return result;
    *out = {unitsOf(content_.shown.width()), unitsOf(content_.shown.height())};
    return S_OK;
}

// Moves only the right and bottom edges, so a larger size shows more of the document from the same
// corner, at the same scale.
HRESULT Document::SetExtent(uint32_t aspect, const SIZE* size) {
    if (aspect != DVASPECT_CONTENT || !size || size->cx < 1 || size->cy < 1) return E_INVALIDARG;
    SIZE now;
    // Has to come before the edges are moved: it may start the process, which is what fills in a
    // part that is still empty.
    if (const HRESULT result = GetExtent(aspect, &now); result < 0) return result;
    // Compared in the window's units, not in twips. Otherwise a window that merely hands back what
    // GetExtent told would shave off a twip by rounding and mark the document as unstored.
    if (now == *size) return S_OK;
    RECT& shown = content_.shown;
    shown.right = shown.left + twipsOf(size->cx);
    shown.bottom = shown.top + twipsOf(size->cy);
    isUnstored_ = true;
    viewChanged();
    return S_OK;
}

// ---- data

HRESULT Document::picture(Pixels* out) {
    if (const HRESULT result = run(); result < 0) return result;
    // running_ may be replaced or dropped during the wait; this copy keeps the process object
    // alive until the answer is there.
    const std::shared_ptr<Running> running = running_;
    const RECT part = content_.shown;   // which only the office knows at first
    const SIZE size = pagePixels(part);
    Message answer;
    const HRESULT result = running->ask(
        {Kind::picture, 0, {size.cx, size.cy, part.left, part.top, part.width(), part.height()}}, {}, &answer);
    if (result < 0) return result;
    *out = Pixels(answer.head.values[1], answer.head.values[2], answer.memory);
    return *out ? S_OK : E_FAIL;
}

// The media are a set of bits, so a caller may offer several and one that fits is enough. GetData
// relies on this check and EnumFormatEtc lists by the same rule: bytes in the old format can't be
// given out as an open document.
HRESULT Document::QueryGetData(const FORMATETC* format) {
    if (format->aspect != DVASPECT_CONTENT) return DV_E_FORMATETC;
    if (format->format == CF_METAFILEPICT && format->media & TYMED_MFPICT) return S_OK;
    const bool isDocument = format->format == RegisterClipboardFormatA(open_document);
    return isDocument && format->media & TYMED_HGLOBAL && content_.format() != Content::Format::old ? S_OK
                                                                                                    : DV_E_FORMATETC;
}

HRESULT Document::GetData(const FORMATETC* format, STGMEDIUM* out) {
    *out = {};
    if (QueryGetData(format) != S_OK) return DV_E_FORMATETC;
    const Counted<IOleObject> held(this);
    return withinMemory(E_OUTOFMEMORY, [&] {
        if (format->format != CF_METAFILEPICT) {
            // What was done in the office's own window has to get into the bytes first.
            if (ownWindow_) keepUpToDate();
            Content now;              // the bytes stay those of the window's picture
            isChanged_ = isAhead();   // which the process no longer tells once it has written a file
            // Bytes in any format but the open one don't match the name they are asked by, so the
            // process writes them anew even when nothing has changed.
            const bool isOther = isChanged_ || content_.format() != Content::Format::open;
            if (const HRESULT result = isOther ? fetch(&now) : S_OK; result < 0) return result;
            // The block passes to the caller. The medium was zeroed and names no other owner, so
            // ReleaseStgMedium frees the memory itself.
            out->memory = (isOther ? now : content_).block();
            out->kind = out->memory ? TYMED_HGLOBAL : TYMED_NULL;
            return out->kind ? S_OK : E_OUTOFMEMORY;
        }
        Pixels pixels;
        if (const HRESULT result = picture(&pixels); result < 0) return result;
        // The extents give the size on paper, whatever the number of pixels: a part one inch wide
        // has 2540 units here and, unless made coarser, 288 pixels.
        const METAFILEPICT picture{MM_ANISOTROPIC, unitsOf(content_.shown.width()), unitsOf(content_.shown.height()),
                                   platform::metafileOfPixels(reinterpret_cast<const uint32_t*>(pixels.row(0)),
                                                              {pixels.width(), pixels.height()})};
        if (!picture.metafile) return E_OUTOFMEMORY;
        out->memory = platform::blockWith({reinterpret_cast<const char*>(&picture), sizeof picture},
                                          GMEM_MOVEABLE | GMEM_DDESHARE);
        // Until a block carries its handle, nobody else knows of the metafile, so it has to be
        // deleted here.
        if (!out->memory) return DeleteMetaFile(picture.metafile), E_OUTOFMEMORY;
        out->kind = TYMED_MFPICT;
        return S_OK;
    });
}

HRESULT Document::EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) {
    *out = nullptr;
    if (direction != DATADIR_GET) return E_NOTIMPL;
    const FORMATETC formats[] = {{CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT},
                                 {RegisterClipboardFormatA(open_document), DVASPECT_CONTENT, -1, TYMED_HGLOBAL}};
    *out = OleFormatEnumerator(formats, content_.format() == Content::Format::old ? 1 : 2);
    return *out ? S_OK : E_OUTOFMEMORY;
}

// ---- the clipboard, for texts. Whole documents are copied by the window

void Document::copySelection() {
    const std::shared_ptr<Running> running = running_;
    Message answer;
    // The process is asked before the clipboard is opened, as other programs can't use it while it
    // is open. If either fails, the clipboard and copied_ stay as they were.
    if (!running || running->ask({Kind::copy}, {}, &answer) < 0 || !OpenClipboard(0)) return;
    EmptyClipboard();
    platform::putClipboardText(answer.text);
    CloseClipboard();
    copied_ = answer.text;
}

// What was copied here has more than its text, and the office still knows it.
void Document::paste() {
    const std::string text = platform::readClipboardText();
    // Also the case when the clipboard holds something other than text: nothing is sent, and the
    // document doesn't count as changed.
    if (text.empty()) return;
    if (text == copied_)
        tell({Kind::command}, ".uno:Paste");
    else
        tell({Kind::paste}, text);
}
