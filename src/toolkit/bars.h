// The bars that show a position in a range: "msctls_trackbar32", whose thumb a person moves, and "msctls_progress32".
//
// A track bar tells its parent of each step by WM_HSCROLL, an upright one by WM_VSCROLL: the same requests as those of a
// scroll bar (SB_ in window.h), the position in the high half of the word while the thumb is dragged, the control as value.

#pragma once

#include <cstdint>

// ---- track bar -------------------------------------------------------------------------------------------------------

inline constexpr uint32_t TBS_AUTOTICKS = 0x01, TBS_VERT = 0x02, TBS_HORZ = 0, TBS_TOP = 0x04, TBS_LEFT = 0x04,
                          TBS_BOTTOM = 0, TBS_RIGHT = 0, TBS_BOTH = 0x08, TBS_NOTICKS = 0x10, TBS_ENABLESELRANGE = 0x20,
                          TBS_FIXEDLENGTH = 0x40, TBS_NOTHUMB = 0x80;

// TBM_SETRANGE and TBM_SETSEL take minimum and maximum as halves of 16 bits, with a sign; the others whole numbers.
inline constexpr uint32_t TBM_GETPOS = 0x400, TBM_GETRANGEMIN = 0x401, TBM_GETRANGEMAX = 0x402, TBM_GETTIC = 0x403,
                          TBM_SETTIC = 0x404, TBM_SETPOS = 0x405, TBM_SETRANGE = 0x406, TBM_SETRANGEMIN = 0x407,
                          TBM_SETRANGEMAX = 0x408, TBM_CLEARTICS = 0x409, TBM_SETSEL = 0x40A, TBM_SETSELSTART = 0x40B,
                          TBM_SETSELEND = 0x40C, TBM_GETTICPOS = 0x40F, TBM_GETNUMTICS = 0x410, TBM_GETSELSTART = 0x411,
                          TBM_GETSELEND = 0x412, TBM_CLEARSEL = 0x413, TBM_SETTICFREQ = 0x414, TBM_SETPAGESIZE = 0x415,
                          TBM_GETPAGESIZE = 0x416, TBM_SETLINESIZE = 0x417, TBM_GETLINESIZE = 0x418,
                          TBM_GETTHUMBRECT = 0x419, TBM_GETCHANNELRECT = 0x41A, TBM_SETTHUMBLENGTH = 0x41B,
                          TBM_GETTHUMBLENGTH = 0x41C;

// ---- progress bar ----------------------------------------------------------------------------------------------------

inline constexpr uint32_t PBS_SMOOTH = 1, PBS_VERTICAL = 4;

// PBM_SETRANGE takes two halves of 16 bits without a sign, PBM_SETRANGE32 two numbers.
inline constexpr uint32_t PBM_SETRANGE = 0x401, PBM_SETPOS = 0x402, PBM_DELTAPOS = 0x403, PBM_SETSTEP = 0x404,
                          PBM_STEPIT = 0x405, PBM_SETRANGE32 = 0x406, PBM_GETRANGE = 0x407, PBM_GETPOS = 0x408;
