// Running controls as objects of automation: a module or a tool in the application's process reads and drives them by their windows.
//
//     automation::Object list = automation::Object::create("Velmorandine.RowscapeAccess");
//     if (list.call("Attach", window).as<bool>())
//         count = list.call("GetRowCount").as<int32_t>();
//
// A member that tells several things stores them in its last arguments, and answers whether it could. Such an object keeps a window's
// number and no more: when the window has ended, it answers as one that was never attached.

#pragma once

#include "platform/types.h"
#include "velmorandine/export.h"

struct FNX_CLASSFACTORIES;

// Offers the three classes (ole/delivered.h) on this thread, whose windows they reach. Null without memory.
KZ_API FNX_CLASSFACTORIES* FNX_RegisterClassFactories();
KZ_API void FNX_RevokeClassFactories(FNX_CLASSFACTORIES* factories);   // and frees it; null is none
