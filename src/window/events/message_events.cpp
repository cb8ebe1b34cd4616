#include "window/events/message_events.h"

#include <algorithm>
#include <array>
#include <span>

#include "toolkit/window_messages.h"

namespace {

struct Row {
    int32_t code;
    uint16_t token;
};

// ---- messages

constexpr Row messages[] = {
    {0x003, tokenOf("move")},
    {0x005, tokenOf("size")},
    {0x006, tokenOf("activate")},
    {0x007, tokenOf("setfocus")},
    {0x008, tokenOf("killfocus")},
    {0x00A, tokenOf("enable")},
    {0x00B, tokenOf("setredraw")},
    {0x00C, tokenOf("settext")},
    {0x00D, tokenOf("gettext")},
    {0x00E, tokenOf("gettextlength")},
    {0x00F, tokenOf("paint")},
    {0x010, tokenOf("close")},
    {0x011, tokenOf("queryendsession")},
    {0x012, tokenOf("quit")},
    {0x013, tokenOf("queryopen")},
    {0x014, tokenOf("erasebkgnd")},
    {0x015, tokenOf("syscolorchange")},
    {0x016, tokenOf("endsession")},
    {0x017, tokenOf("systemerror")},
    {0x018, tokenOf("showwindow")},
    {0x019, tokenOf("ctlcolor")},
    {0x01A, tokenOf("wininichange")},
    {0x01B, tokenOf("devmodechange")},
    {0x01C, tokenOf("activateapp")},
    {0x01D, tokenOf("fontchange")},
    {0x01E, tokenOf("timechange")},
    {0x01F, tokenOf("cancelmode")},
    {0x020, tokenOf("setcursor")},
    {0x021, tokenOf("mouseactivate")},
    {0x022, tokenOf("childactivate")},
    {0x023, tokenOf("queuesync")},
    {0x024, tokenOf("getminmaxinfo")},
    {0x027, tokenOf("iconerasebkgnd")},
    {0x028, tokenOf("nextdlgctl")},
    {0x02A, tokenOf("spoolerstatus")},
    {0x02B, tokenOf("drawitem")},
    {0x02C, tokenOf("measureitem")},
    {0x02D, tokenOf("deleteitem")},
    {0x02E, tokenOf("vkeytoitem")},
    {0x02F, tokenOf("chartoitem")},
    {0x030, tokenOf("setfont")},
    {0x031, tokenOf("getfont")},
    {0x037, tokenOf("querydragicon")},
    {0x039, tokenOf("compareitem")},
    {0x041, tokenOf("compacting")},
    {0x044, tokenOf("commnotify")},
    {0x046, tokenOf("windowposchanging")},
    {0x047, tokenOf("windowposchanged")},
    {0x07B, tokenOf("contextmenu")},
    {0x081, tokenOf("nccreate")},
    {0x082, tokenOf("ncdestroy")},
    {0x083, tokenOf("nccalcsize")},
    {0x084, tokenOf("nchittest")},
    {0x085, tokenOf("ncpaint")},
    {0x086, tokenOf("ncactivate")},
    {0x087, tokenOf("getdlgcode")},
    {0x0A0, tokenOf("ncmousemove")},
    {0x0A1, tokenOf("nclbuttondown")},
    {0x0A2, tokenOf("nclbuttonup")},
    {0x0A3, tokenOf("nclbuttondblclk")},
    {0x0A4, tokenOf("ncrbuttondown")},
    {0x0A5, tokenOf("ncrbuttonup")},
    {0x0A6, tokenOf("ncrbuttondblclk")},
    {0x0A7, tokenOf("ncmbuttondown")},
    {0x0A8, tokenOf("ncmbuttonup")},
    {0x0A9, tokenOf("ncmbuttondblclk")},
    {0x100, tokenOf("keydown")},
    {0x101, tokenOf("keyup")},
    {0x102, tokenOf("char")},
    {0x103, tokenOf("deadchar")},
    {0x104, tokenOf("syskeydown")},
    {0x105, tokenOf("syskeyup")},
    {0x106, tokenOf("syschar")},
    {0x107, tokenOf("sysdeadchar")},
    {0x110, tokenOf("initdialog")},
    {0x111, tokenOf("command")},
    {0x112, tokenOf("syscommand")},
    {0x113, tokenOf("timer")},
    {0x114, tokenOf("hscroll")},
    {0x115, tokenOf("vscroll")},
    {0x116, tokenOf("initmenu")},
    {0x117, tokenOf("initmenupopup")},
    {0x11F, tokenOf("menuselect")},
    {0x120, tokenOf("menuchar")},
    {0x121, tokenOf("enteridle")},
    {0x200, tokenOf("mousemove")},
    {0x201, tokenOf("lbuttondown")},
    {0x202, tokenOf("lbuttonup")},
    {0x203, tokenOf("lbuttondblclk")},
    {0x204, tokenOf("rbuttondown")},
    {0x205, tokenOf("rbuttonup")},
    {0x206, tokenOf("rbuttondblclk")},
    {0x207, tokenOf("mbuttondown")},
    {0x208, tokenOf("mbuttonup")},
    {0x209, tokenOf("mbuttondblclk")},
    {0x210, tokenOf("parentnotify")},
    {0x220, tokenOf("mdicreate")},
    {0x221, tokenOf("mdidestroy")},
    {0x222, tokenOf("mdiactivate")},
    {0x223, tokenOf("mdirestore")},
    {0x224, tokenOf("mdinext")},
    {0x225, tokenOf("mdimaximize")},
    {0x226, tokenOf("mditile")},
    {0x227, tokenOf("mdicascade")},
    {0x228, tokenOf("mdiiconarrange")},
    {0x229, tokenOf("mdigetactive")},
    {0x230, tokenOf("mdisetmenu")},
    {0x233, tokenOf("dropfiles")},
    {0x300, tokenOf("cut")},
    {0x301, tokenOf("copy")},
    {0x302, tokenOf("paste")},
    {0x303, tokenOf("clear")},
    {0x304, tokenOf("undo")},
    {0x305, tokenOf("renderformat")},
    {0x306, tokenOf("renderallformats")},
    {0x307, tokenOf("destroyclipboard")},
    {0x308, tokenOf("drawclipboard")},
    {0x309, tokenOf("paintclipboard")},
    {0x30A, tokenOf("vscrollclipboard")},
    {0x30B, tokenOf("sizeclipboard")},
    {0x30C, tokenOf("askcbformatname")},
    {0x30D, tokenOf("changecbchain")},
    {0x30E, tokenOf("hscrollclipboard")},
    {0x30F, tokenOf("querynewpalette")},
    {0x310, tokenOf("paletteischanging")},
    {0x311, tokenOf("palettechanged")},
    {0x381, tokenOf("rcresult")},
    {0x382, tokenOf("hookrcresult")},
    {0x383, tokenOf("globalrcchange")},
    {0x384, tokenOf("skb")},
    {0x385, tokenOf("heditctl")},
    {0x3A0, tokenOf("mmjoy1move")},
    {0x3A1, tokenOf("mmjoy2move")},
    {0x3A2, tokenOf("mmjoy1zmove")},
    {0x3A3, tokenOf("mmjoy2zmove")},
    {0x3B5, tokenOf("mmjoy1buttondown")},
    {0x3B6, tokenOf("mmjoy2buttondown")},
    {0x3B7, tokenOf("mmjoy1buttonup")},
    {0x3B8, tokenOf("mmjoy2buttonup")},
    {0x3B9, tokenOf("mmmcinotify")},
    {0x3BB, tokenOf("mmwomopen")},
    {0x3BC, tokenOf("mmwomclose")},
    {0x3BD, tokenOf("mmwomdone")},
    {0x3BE, tokenOf("mmwimopen")},
    {0x3BF, tokenOf("mmwimclose")},
    {0x3C0, tokenOf("mmwimdata")},
    {0x3C1, tokenOf("mmmimopen")},
    {0x3C2, tokenOf("mmmimclose")},
    {0x3C3, tokenOf("mmmimdata")},
    {0x3C4, tokenOf("mmmimlongdata")},
    {0x3C5, tokenOf("mmmimerror")},
    {0x3C6, tokenOf("mmmimlongerror")},
    {0x3C7, tokenOf("mmmomopen")},
    {0x3C8, tokenOf("mmmomclose")},
    {0x3C9, tokenOf("mmmomdone")},
    {0x3E0, tokenOf("ddeinitiate")},
    {0x3E1, tokenOf("ddeterminate")},
    {0x3E2, tokenOf("ddeadvise")},
    {0x3E3, tokenOf("ddeunadvise")},
    {0x3E4, tokenOf("ddeack")},
    {0x3E5, tokenOf("ddedata")},
    {0x3E6, tokenOf("dderequest")},
    {0x3E7, tokenOf("ddepoke")},
    {0x3E8, tokenOf("ddeexecute")},
};
constexpr uint16_t button_messages[] = {
    tokenOf("bmgetcheck"), tokenOf("bmsetcheck"), tokenOf("bmgetstate"), tokenOf("bmsetstate"), tokenOf("bmsetstyle"),
};
constexpr uint16_t drop_down_messages[] = {
    tokenOf("cbgeteditsel"),
    tokenOf("cblimittext"),
    tokenOf("cbseteditsel"),
    tokenOf("cbaddstring"),
    tokenOf("cbdeletestring"),
    tokenOf("cbdir"),
    tokenOf("cbgetcount"),
    tokenOf("cbgetcursel"),
    tokenOf("cbgetlbtext"),
    tokenOf("cbgetlbtextlen"),
    tokenOf("cbinsertstring"),
    tokenOf("cbresetcontent"),
    tokenOf("cbfindstring"),
    tokenOf("cbselectstring"),
    tokenOf("cbsetcursel"),
    tokenOf("cbshowdropdown"),
    tokenOf("cbgetitemdata"),
    tokenOf("cbsetitemdata"),
    tokenOf("cbgetdroppedcontrolrect"),
    tokenOf("cbsetitemheight"),
    tokenOf("cbgetitemheight"),
    tokenOf("cbsetextendedui"),
    tokenOf("cbgetextendedui"),
    tokenOf("cbgetdroppedstate"),
    tokenOf("cbfindstringexact"),
};
constexpr uint16_t edit_messages[] = {
    tokenOf("emgetsel"),
    tokenOf("emsetsel"),
    tokenOf("emgetrect"),
    tokenOf("emsetrect"),
    tokenOf("emsetrectnp"),
    tokenOf("emscroll"),
    tokenOf("emlinescroll"),
    no_event,
    tokenOf("emgetmodify"),
    tokenOf("emsetmodify"),
    tokenOf("emgetlinecount"),
    tokenOf("emlineindex"),
    tokenOf("emsethandle"),
    tokenOf("emgethandle"),
    tokenOf("emgetthumb"),
    no_event,
    no_event,
    tokenOf("emlinelength"),
    tokenOf("emreplacesel"),
    tokenOf("emsetfont"),
    tokenOf("emgetline"),
    tokenOf("emlimittext"),
    tokenOf("emcanundo"),
    tokenOf("emundo"),
    tokenOf("emfmtlines"),
    tokenOf("emlinefromchar"),
    tokenOf("emsetwordbreak"),
    tokenOf("emsettabstops"),
    tokenOf("emsetpasswordchar"),
    tokenOf("ememptyundobuffer"),
    tokenOf("emgetfirstvisibleline"),
    tokenOf("emsetreadonly"),
    tokenOf("emsetwordbreakproc"),
    tokenOf("emgetwordbreakproc"),
    tokenOf("emgetpasswordchar"),
};
constexpr uint16_t list_messages[] = {
    tokenOf("lbaddstring"),
    tokenOf("lbinsertstring"),
    tokenOf("lbdeletestring"),
    no_event,
    tokenOf("lbresetcontent"),
    tokenOf("lbsetsel"),
    tokenOf("lbsetcursel"),
    tokenOf("lbgetsel"),
    tokenOf("lbgetcursel"),
    tokenOf("lbgettext"),
    tokenOf("lbgettextlen"),
    tokenOf("lbgetcount"),
    tokenOf("lbselectstring"),
    tokenOf("lbdir"),
    tokenOf("lbgettopindex"),
    tokenOf("lbfindstring"),
    tokenOf("lbgetselcount"),
    tokenOf("lbgetselitems"),
    tokenOf("lbsettabstops"),
    tokenOf("lbgethorizontalextent"),
    tokenOf("lbsethorizontalextent"),
    tokenOf("lbsetcolumnwidth"),
    no_event,
    tokenOf("lbsettopindex"),
    tokenOf("lbgetitemrect"),
    tokenOf("lbgetitemdata"),
    tokenOf("lbsetitemdata"),
    tokenOf("lbselitemrange"),
    no_event,
    no_event,
    tokenOf("lbsetcaretindex"),
    tokenOf("lbgetcaretindex"),
    tokenOf("lbsetitemheight"),
    tokenOf("lbgetitemheight"),
    tokenOf("lbfindstringexact"),
};
constexpr Row rowscape_messages[] = {
    {1, tokenOf("rsescape")},     {23, tokenOf("rsscrollhome")},    {24, tokenOf("rsscrolllinehome")},
    {25, tokenOf("rsscrollend")}, {26, tokenOf("rsscrolllineend")}, {45, tokenOf("rsclosedropdown")},
};

// ---- what controls tell by WM_COMMAND

constexpr Row buttons[] = {
    {0, tokenOf("bnclicked")},    {1, tokenOf("bnpaint")},      {2, tokenOf("bnhilite")},
    {3, tokenOf("bnunhilite")},   {4, tokenOf("bndisable")},    {5, tokenOf("bndoubleclicked")},
    {16, tokenOf("bnsetfocus")},  {17, tokenOf("bnkillfocus")}, {18, tokenOf("bndragdrop")},
    {19, tokenOf("bndragenter")}, {20, tokenOf("bndragleave")}, {21, tokenOf("bndragwithin")},
};
constexpr Row drop_downs[] = {
    {-1, tokenOf("cbnerrspace")},         {1, tokenOf("cbnselchange")},     {2, tokenOf("cbndblclk")},
    {3, tokenOf("cbnsetfocus")},          {4, tokenOf("cbnkillfocus")},     {5, tokenOf("cbneditchange")},
    {6, tokenOf("cbneditupdate")},        {7, tokenOf("cbndropdown")},      {8, tokenOf("cbncloseup")},
    {9, tokenOf("cbnselendok")},          {10, tokenOf("cbnselendcancel")}, {16, tokenOf("cbnendrec")},
    {17, tokenOf("cbndelayedrecogfail")}, {18, tokenOf("cbnrcresult")},     {19, tokenOf("cbnmodified")},
    {20, tokenOf("cbndragdrop")},         {21, tokenOf("cbndragenter")},    {22, tokenOf("cbndragleave")},
    {23, tokenOf("cbndragwithin")},
};
constexpr Row lists[] = {
    {-2, tokenOf("lbnerrspace")},   {1, tokenOf("lbnselchange")},  {2, tokenOf("lbndblclk")},
    {3, tokenOf("lbnselcancel")},   {4, tokenOf("lbnsetfocus")},   {5, tokenOf("lbnkillfocus")},
    {16, tokenOf("lbndragdrop")},   {17, tokenOf("lbndragenter")}, {18, tokenOf("lbndragleave")},
    {19, tokenOf("lbndragwithin")},
};
constexpr Row ole_controls[] = {
    {32, tokenOf("omndragenter")},  {33, tokenOf("omndragwithin")}, {34, tokenOf("omndragleave")},
    {35, tokenOf("omndragdrop")},   {36, tokenOf("omndatachange")}, {37, tokenOf("omnviewchange")},
    {38, tokenOf("omnsave")},       {39, tokenOf("omnrename")},     {40, tokenOf("omnclose")},
    {41, tokenOf("omnsaveobject")},
};
constexpr Row bars[] = {
    {0, tokenOf("sbnlineup")},     {1, tokenOf("sbnlinedown")},      {2, tokenOf("sbnpageup")},
    {3, tokenOf("sbnpagedown")},   {4, tokenOf("sbnthumbposition")}, {5, tokenOf("sbnthumbtrack")},
    {6, tokenOf("sbntop")},        {7, tokenOf("sbnbottom")},        {8, tokenOf("sbnendscroll")},
    {19, tokenOf("sbnsetfocus")},  {20, tokenOf("sbnkillfocus")},    {21, tokenOf("sbndragdrop")},
    {22, tokenOf("sbndragenter")}, {23, tokenOf("sbndragleave")},    {24, tokenOf("sbndragwithin")},
};
constexpr Row edits[] = {
    {256, tokenOf("ensetfocus")},    {512, tokenOf("enkillfocus")},  {768, tokenOf("enchange")},
    {1024, tokenOf("enupdate")},     {1280, tokenOf("enerrspace")},  {1281, tokenOf("enmaxtext")},
    {1537, tokenOf("enhscroll")},    {1538, tokenOf("envscroll")},   {1548, tokenOf("enmodified")},
    {1549, tokenOf("endragdrop")},   {1550, tokenOf("endragenter")}, {1551, tokenOf("endragleave")},
    {1552, tokenOf("endragwithin")},
};
constexpr Row rowscapes[] = {
    {256, tokenOf("rsnitemchange")},
    {512, tokenOf("rsnitemvalidationerror")},
    {768, tokenOf("rsnretrievestart")},
    {769, tokenOf("rsnretrieveend")},
    {770, tokenOf("rsnretrieverow")},
    {1024, tokenOf("rsnupdatestart")},
    {1025, tokenOf("rsnupdateend")},
    {1280, tokenOf("rsnlbuttondblclk")},
    {1281, tokenOf("rsnlbuttonclk")},
    {1282, tokenOf("rsnrbuttondblclk")},
    {1536, tokenOf("rsndberror")},
    {1792, tokenOf("rsnitemchangefocus")},
    {2048, tokenOf("rsnrowchange")},
    {2050, tokenOf("rsnrowchanging")},
    {2304, tokenOf("rsntabout")},
    {2305, tokenOf("rsnbacktabout")},
    {2306, tokenOf("rsntabupout")},
    {2307, tokenOf("rsntabdownout")},
    {2308, tokenOf("rsnprocessenter")},
    {2309, tokenOf("rsnkillfocus")},
    {2310, tokenOf("rsnsetfocus")},
    {2311, tokenOf("rsnmousemove")},
    {2313, tokenOf("rsnlbuttonup")},
    {2314, tokenOf("rsnrbuttondown")},
    {2315, tokenOf("rsnrbuttonup")},
    {2316, tokenOf("rsnchanging")},
    {2317, tokenOf("rsnhscroll")},
    {2318, tokenOf("rsnvscroll")},
    {2319, tokenOf("rsnsql")},
    {2320, tokenOf("rsnresize")},
    {2323, tokenOf("rsnprintstart")},
    {2324, tokenOf("rsnprintpage")},
    {2325, tokenOf("rsnprintend")},
    {2326, tokenOf("rsnkey")},
    {2327, tokenOf("rsndropdown")},
    {2328, tokenOf("rsngraphcreate")},
    {2329, tokenOf("rsnprintmarginchange")},
    {2338, tokenOf("rsnmessagetext")},
    {2355, tokenOf("rsnbuttonclicking")},
    {2356, tokenOf("rsnbuttonclicked")},
    {2560, tokenOf("rsndragdrop")},
    {2561, tokenOf("rsndragenter")},
    {2562, tokenOf("rsndragleave")},
    {2563, tokenOf("rsndragwithin")},
    {3072, tokenOf("rsnhtmlcontextapplied")},
};
constexpr Row rich_texts[] = {
    {1, tokenOf("renpictureselected")}, {2, tokenOf("reninputfieldselected")}, {3, tokenOf("rendoubleclicked")},
    {4, tokenOf("renfileexists")},      {5, tokenOf("renprintheader")},        {6, tokenOf("renprintfooter")},
    {7, tokenOf("renmodified")},        {8, tokenOf("renrbuttondown")},        {9, tokenOf("renhscroll")},
    {10, tokenOf("renvscroll")},        {11, tokenOf("renlbuttondown")},       {12, tokenOf("renlbuttonup")},
    {13, tokenOf("renmousemove")},      {14, tokenOf("renrbuttonup")},         {15, tokenOf("renkey")},
    {16, tokenOf("rensetfocus")},       {17, tokenOf("renkillfocus")},         {90, tokenOf("rendragdrop")},
    {91, tokenOf("rendragenter")},      {92, tokenOf("rendragleave")},         {93, tokenOf("rendragwithin")},
};
constexpr Row user_objects[] = {
    {0, tokenOf("uonexternal01")},  {1, tokenOf("uonexternal02")},  {2, tokenOf("uonexternal03")},
    {3, tokenOf("uonexternal04")},  {4, tokenOf("uonexternal05")},  {5, tokenOf("uonexternal06")},
    {6, tokenOf("uonexternal07")},  {7, tokenOf("uonexternal08")},  {8, tokenOf("uonexternal09")},
    {9, tokenOf("uonexternal10")},  {10, tokenOf("uonexternal11")}, {11, tokenOf("uonexternal12")},
    {12, tokenOf("uonexternal13")}, {13, tokenOf("uonexternal14")}, {14, tokenOf("uonexternal15")},
    {15, tokenOf("uonexternal16")}, {16, tokenOf("uonexternal17")}, {17, tokenOf("uonexternal18")},
    {18, tokenOf("uonexternal19")}, {19, tokenOf("uonexternal20")}, {20, tokenOf("uonexternal21")},
    {21, tokenOf("uonexternal22")}, {22, tokenOf("uonexternal23")}, {23, tokenOf("uonexternal24")},
    {24, tokenOf("uonexternal25")}, {25, tokenOf("uondragdrop")},   {26, tokenOf("uondragenter")},
    {27, tokenOf("uondragleave")},  {28, tokenOf("uondragwithin")},
};
constexpr Row list_view_drags[] = {
    {90, tokenOf("lvndragdrop")},
    {91, tokenOf("lvndragenter")},
    {92, tokenOf("lvndragleave")},
    {93, tokenOf("lvndragwithin")},
};
constexpr Row tab_drags[] = {
    {90, tokenOf("tcndragdrop")},
    {91, tokenOf("tcndragenter")},
    {92, tokenOf("tcndragleave")},
    {93, tokenOf("tcndragwithin")},
};
constexpr Row tree_view_drags[] = {
    {90, tokenOf("tvndragdrop")},
    {91, tokenOf("tvndragenter")},
    {92, tokenOf("tvndragleave")},
    {93, tokenOf("tvndragwithin")},
};
constexpr Row progress_drags[] = {
    {90, tokenOf("dragdrop")},
    {91, tokenOf("dragenter")},
    {92, tokenOf("dragleave")},
    {93, tokenOf("dragwithin")},
};

// ---- what controls tell by WM_NOTIFY

constexpr Row list_views[] = {
    {-2, tokenOf("lvnclicked")},          {-3, tokenOf("lvndoubleclicked")},    {-4, tokenOf("lvnenterkey")},
    {-5, tokenOf("lvnrclicked")},         {-6, tokenOf("lvnrdoubleclicked")},   {-7, tokenOf("lvnsetfocus")},
    {-8, tokenOf("lvnkillfocus")},        {-100, tokenOf("lvnitemchanging")},   {-101, tokenOf("lvnitemchanged")},
    {-102, tokenOf("lvninsertitem")},     {-103, tokenOf("lvndeleteitem")},     {-104, tokenOf("lvndeleteallitems")},
    {-105, tokenOf("lvnbeginlabeledit")}, {-106, tokenOf("lvnendlabeledit")},   {-108, tokenOf("lvncolumnclick")},
    {-109, tokenOf("lvnbegindrag")},      {-111, tokenOf("lvnbeginrightdrag")}, {-114, tokenOf("lvnitemactivate")},
    {-155, tokenOf("lvnkeydown")},
};
constexpr Row tree_views[] = {
    {-2, tokenOf("tvnclicked")},          {-3, tokenOf("tvndoubleclicked")},  {-4, tokenOf("tvnenterkey")},
    {-5, tokenOf("tvnrclicked")},         {-6, tokenOf("tvnrdoubleclicked")}, {-7, tokenOf("tvnsetfocus")},
    {-8, tokenOf("tvnkillfocus")},        {-401, tokenOf("tvnselchanging")},  {-402, tokenOf("tvnselchanged")},
    {-405, tokenOf("tvnitemexpanding")},  {-406, tokenOf("tvnitemexpanded")}, {-407, tokenOf("tvnbegindrag")},
    {-408, tokenOf("tvnbeginrightdrag")}, {-409, tokenOf("tvndeleteitem")},   {-410, tokenOf("tvnbeginlabeledit")},
    {-411, tokenOf("tvnendlabeledit")},   {-412, tokenOf("tvnkeydown")},
};
constexpr Row tab_controls[] = {
    {-2, tokenOf("tcnclicked")},       {-3, tokenOf("tcndoubleclicked")},  {-4, tokenOf("tcnenterkey")},
    {-5, tokenOf("tcnrclicked")},      {-6, tokenOf("tcnrdoubleclicked")}, {-7, tokenOf("tcnsetfocus")},
    {-8, tokenOf("tcnkillfocus")},     {-550, tokenOf("tcnkeydown")},      {-551, tokenOf("tcnselchanged")},
    {-552, tokenOf("tcnselchanging")},
};

constexpr auto messageTokens = [] {
    std::array<uint16_t, WM_USER> tokens{};
    tokens.fill(no_event);
    for (const auto& [message, token] : messages) tokens[static_cast<size_t>(message)] = token;
    return tokens;
}();

uint32_t tokenIn(std::span<const uint16_t> tokens, uint32_t index) {
    return index < tokens.size() ? tokens[index] : no_event;
}

uint32_t tokenIn(std::span<const Row> rows, int32_t code) {
    const auto row = std::ranges::find(rows, code, &Row::code);
    return row == rows.end() ? no_event : row->token;
}

}   // namespace

inline namespace application {

uint32_t FN_WmToToken(uint32_t message) {
    return tokenIn(messageTokens, message);
}

uint32_t tokenOfWindowMessage(uint32_t message) {
    constexpr uint32_t own_messages = tokenOf("custom75") - tokenOf("custom01") + 1;
    if (message >= WM_USER && message < WM_USER + own_messages) return message - WM_USER + tokenOf("custom01");
    return FN_WmToToken(message);
}

uint32_t FN_BmToToken(uint32_t index) {
    return tokenIn(button_messages, index);
}
uint32_t FN_CbToToken(uint32_t index) {
    return tokenIn(drop_down_messages, index);
}
uint32_t FN_EmToToken(uint32_t index) {
    return tokenIn(edit_messages, index);
}
uint32_t FN_LbToToken(uint32_t index) {
    return tokenIn(list_messages, index - 1);
}
uint32_t FN_RsMsgToToken(uint32_t index) {
    return tokenIn(rowscape_messages, static_cast<int32_t>(index));
}

uint32_t tokenOfCommand(FN_CTLKIND kind, uint32_t code) {
    const std::span<const Row> rows = [&]() -> std::span<const Row> {
        switch (kind) {
        case kind_button: return buttons;
        case kind_rowscape: return rowscapes;
        case kind_drop_down: return drop_downs;
        case kind_edit: return edits;
        case kind_list: return lists;
        case kind_bar: return bars;
        case kind_user_object: return user_objects;
        case kind_ole: return code < 32 ? std::span<const Row>(buttons) : std::span<const Row>(ole_controls);
        case kind_tab: return tab_drags;
        case kind_rich_text: return rich_texts;
        case kind_list_view: return list_view_drags;
        case kind_tree_view: return tree_view_drags;
        case kind_progress: return progress_drags;
        case kind_other:
        case kind_shape: break;
        }
        return {};
    }();
    return tokenIn(rows, static_cast<int32_t>(code));
}

uint32_t tokenOfNotify(FN_CTLKIND kind, int32_t code) {
    if (kind == kind_list_view) return tokenIn(list_views, code);
    if (kind == kind_tree_view) return tokenIn(tree_views, code);
    return kind == kind_tab ? tokenIn(tab_controls, code) : no_event;
}

}   // namespace application
