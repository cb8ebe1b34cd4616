// Type libraries: what the classes of a module or an application offer, for people who write programs and for tools.
//
// A library is a text file, one line for each type and, below it, one for each member:
//
//     library Shop {4E1B7C20-93D5-4A6F-B208-5C71E63D0901} 1.0 language 9
//     text Prices and orders
//     enum Colour {…}
//        value 0 Red
//     dispatch DStock {…}
//        get 1 long Count
//        method 2 double Price (in text Article, out long* Number)
//        variable 3 Colour Shade
//     class Stock {…}
//        implements DStock default
//        implements DStockEvents default source
//
// Types have the names of type_names in the source, or that of a type of the library. `*` behind one is a reference, `[]` an array.
// `text` and `help` below a type or a member document it, `hidden` behind a member's kind leaves it out of lists.

#pragma once

#include <string>
#include <vector>

#include "velmorandine/automation.h"

namespace platform {

struct TypeLibrary {
    struct Notes {
        std::string name, text, helpFile;
        uint32_t helpContext = 0;
    };
    struct Element {   // a parameter, a result or a variable
        std::string name;
        VARTYPE type = VT_VOID;   // VT_USERDEFINED: that with the name in `named`
        std::string named;
        VARTYPE wrapper = VT_EMPTY;   // VT_PTR, VT_SAFEARRAY or VT_CARRAY of it
        uint16_t flags = 0;           // PARAMFLAG_…
    };
    struct Member {
        Notes notes;
        DISPID id = 0;
        uint16_t kind = 0;   // DISPATCH_…; 0 for a variable
        bool isHidden = false;
        Element result;   // also the type of a variable
        std::vector<Element> parameters;
        int32_t value = 0;   // of a member of an enumeration
    };
    struct Implemented {
        std::string name;
        int32_t flags = 0;   // IMPLTYPEFLAG_…
    };
    struct Type {
        Notes notes;
        GUID id = {};
        TYPEKIND kind = TKIND_DISPATCH;
        std::vector<Member> members;
        std::vector<Implemented> implemented;
        Element alias;   // of TKIND_ALIAS
    };

    Notes notes;
    GUID id = {};
    uint16_t major = 1, minor = 0;
    LCID language = LOCALE_NEUTRAL;
    std::vector<Type> types;
};

#pragma GCC visibility push(default)   // modules beside the library call these, too

HRESULT saveTypeLibrary(const TypeLibrary& library, const std::string& path);
HRESULT openTypeLibrary(TypeLibrary library, ITypeLib** out);   // without a file

#pragma GCC visibility pop

}   // namespace platform
