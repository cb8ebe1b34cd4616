// Scripts with DataStores, and the entries that the run time calls by itself.
//
//   expectStores("column(name=id type=long)", {{"store.RowCount()", "0"}});
//
// Each script has a DataStore `store` with that presentation.

#pragma once

#include "../sysfunc/fixture.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/module.h"

template <class Function>
Function* engineEntry(const char* name) {
    void* entry = GetProcAddress(LoadLibraryA("vezuv80.dll"), name);
    EXPECT_NE(entry, nullptr) << name;
    return reinterpret_cast<Function*>(entry);
}

class Stores : public Functions {
protected:
    // Scripts are expressions or bodies of functions, as in `Functions`.
    // `first` runs before each script.
    void expectStores(const std::string& presentation, const std::vector<Case>& cases,
                      const std::string& first = "") const {
        std::vector<Case> scripts;
        for (const Case& each : cases) {
            const bool isBody = each.script.find("return") != std::string::npos;
            scripts.push_back(
                {"DataStore store, other\n store = create DataStore\n other = create DataStore\n store.Create(" +
                     inScript(presentation) + ")\n other.Create(" + inScript(presentation) + ")\n" + first + "\n" +
                     (isBody ? "" : "return ") + each.script,
                 each.result});
        }
        expectResults(scripts);
    }

    static std::string inScript(const std::string& text) {
        std::string out = "\"";
        for (const char c : text) out += c == '"' ? "~\"" : c == '~' ? "~~" : c == '\n' ? "~n" : std::string(1, c);
        return out + '"';
    }
};
