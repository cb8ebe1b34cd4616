/*
 * Reads what the registry holds for a class, mostly as text beneath its CLSID key, and turns it
 * into verbs, names, numbers or another class id. `GetClassFile` finds the class of a file, first
 * from the file itself and then from the key of its ending. `OleDoAutoConvert` reads the class in
 * a storage and passes it through `OleGetAutoConvert`, which leaves its out-parameter alone when
 * it fails, so that the stored class stands. Nothing is kept between calls: each one reads the
 * registry anew.
 */
#include "toolkit/embedding/classes.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/components.h"
#include "platform/compound.h"
#include "platform/counted.h"
#include "platform/file.h"
#include "toolkit/embedding/texts.h"

using namespace platform;

namespace {

std::string keyOf(const GUID& classId) {
    return "CLSID\\" + idText(classId);
}

// Registry values may name a class either way: a text that begins with a brace is a class id,
// anything else a ProgID.
HRESULT idIn(const std::string& text, GUID* out) {
    const BSTR wide = SysAllocStringUtf8(text.c_str());
    const HRESULT result = text.starts_with('{') ? CLSIDFromString(wide, out) : CLSIDFromProgID(wide, out);
    SysFreeString(wide);
    return result;
}

std::vector<int32_t> verbsOf(const std::string& path) {   // 0 first, then up; those below 0 last
    std::vector<int32_t> verbs;
    for (const std::string& name : classesKeys(path)) verbs.push_back(std::atoi(name.c_str()));
    // Compared as unsigned, -1 is 4294967295 and so the greatest. Keys -1, 2, 0, -3, 1 come out as
    // 0, 1, 2, -3, -1.
    std::ranges::sort(verbs, {}, [](int32_t verb) { return static_cast<uint32_t>(verb); });
    return verbs;
}

}   // namespace

// `index` is a position in the sorted list, not the number of a verb: with the verbs 0, 1 and -1,
// index 2 gives -1.
HRESULT platform::embedding::verbOfClass(const GUID& classId, uint32_t index, OLEVERB* out) {
    *out = {};
    return withinMemory([&] {
        const std::string path = keyOf(classId) + "\\verb";
        const std::vector<int32_t> verbs = verbsOf(path);
        if (verbs.empty()) return OLEOBJ_E_NOVERBS;
        if (index >= verbs.size()) return S_FALSE;
        std::string text = classesText(path + "\\" + std::to_string(verbs[index]));
        // These stand where the text has fewer parts: "&Open" keeps both, "&Edit,0" keeps the
        // attributes.
        uint32_t numbers[2] = {0, OLEVERBATTRIB_ONCONTAINERMENU};   // flags and attributes
        const size_t comma = text.find(',');
        if (comma != text.npos) {
            const size_t second = text.find(',', comma + 1);
            // `strtoul` stops at the second comma by itself. The text may be cut down to the name
            // only after both numbers were read from it.
            numbers[0] = static_cast<uint32_t>(std::strtoul(&text[comma + 1], nullptr, 10));
            if (second != text.npos) numbers[1] = static_cast<uint32_t>(std::strtoul(&text[second + 1], nullptr, 10));
            text.resize(comma);
        }
        *out = {verbs[index], SysAllocStringUtf8(text.c_str()), numbers[0], numbers[1]};
        // The name is a new string that goes to the caller with the verb.
        return out->name ? S_OK : E_OUTOFMEMORY;
    });
}

// A compound file tells its class itself. For others the ending does: the class that can be embedded may be another one than what
// programs open such files with.
HRESULT GetClassFile(const char16_t* file, GUID* out) {
    *out = {};
    return withinMemory([&] {
        const std::string path = embedding::utf8Text(file);
        if (path.empty() || GetFileAttributesA(path.c_str()) == 0xFFFFFFFF) return STG_E_FILENOTFOUND;
        Counted<IStorage> storage;
        if (StgOpenStorage(file, STGM_READ | STGM_SHARE_DENY_NONE, storage.out()) == S_OK) {
            GUID stored = {};
            storage->GetClass(&stored);
            // The class in a compound file counts only when it is registered as insertable.
            // Otherwise the search goes on with the ending, as it does for a file that isn't a
            // compound one.
            if (isClassesKey(keyOf(stored) + "\\Insertable")) {
                *out = stored;
                return S_OK;
            }
        }
        // Looking for separators as well keeps a dot in a folder's name from passing as an ending:
        // "a.b/notes" stops at the slash and has none, "a.b/notes.txt" gives ".txt".
        const size_t dot = path.find_last_of(".\\/");
        if (dot == path.npos || path[dot] != '.') return MK_E_UNAVAILABLE;
        // The ending's own key "Embedded" goes first; the value of the ending itself is taken only
        // without it.
        std::string name = classesText(path.substr(dot) + "\\Embedded");
        if (name.empty()) name = classesText(path.substr(dot));
        GUID named;
        if (name.empty() || idIn(name, &named) < 0 || !isClassesKey(keyOf(named) + "\\Insertable"))
            return MK_E_UNAVAILABLE;
        *out = named;
        return S_OK;
    });
}

// On failure `out` stays as it was. Callers rely on that: they put the original class there first
// and ignore the result.
HRESULT OleGetAutoConvert(const GUID& classId, GUID* out) {
    GUID converted;
    const HRESULT result = withinMemory([&] {
        const std::string text = classesText(keyOf(classId) + "\\AutoConvertTo");
        return text.empty() ? REGDB_E_CLASSNOTREG : idIn(text, &converted);
    });
    if (result >= 0) *out = converted;   // which may be the same variable
    return result;
}

HRESULT OleDoAutoConvert(IStorage* storage, GUID* out) {
    *out = {};
    GUID stored;
    const HRESULT result = storage->GetClass(&stored);
    if (result < 0) return result;
    // A storage that was never given a class can't be loaded, so this is an error and not an empty
    // answer.
    if (stored == IID_NULL) return REGDB_E_CLASSNOTREG;
    *out = stored;
    // One step only: if A converts to B and B to C, the answer for A is B.
    OleGetAutoConvert(stored, out);
    return S_OK;
}

HRESULT OleRegGetUserType(const GUID& classId, uint32_t form, BSTR* out) {
    *out = nullptr;
    return withinMemory([&] {
        const std::string path = keyOf(classId);
        std::string type;
        // A short form that isn't registered falls back to the full name below.
        if (form != USERCLASSTYPE_FULL) type = classesText(path + "\\AuxUserType\\" + std::to_string(form));
        if (type.empty()) type = classesText(path);
        if (type.empty()) return REGDB_E_CLASSNOTREG;
        *out = SysAllocStringUtf8(type.c_str());
        return *out ? S_OK : E_OUTOFMEMORY;
    });
}

HRESULT OleRegGetMiscStatus(const GUID& classId, uint32_t aspect, uint32_t* out) {
    *out = 0;
    return withinMemory([&] {
        const std::string path = keyOf(classId);
        // Tells an unknown class, which is an error, from a known one without "MiscStatus", which
        // succeeds with 0.
        if (!isClassesKey(path)) return REGDB_E_CLASSNOTREG;
        // The number for the aspect replaces the general one; the two are not combined.
        std::string status = classesText(path + "\\MiscStatus\\" + std::to_string(aspect));
        if (status.empty()) status = classesText(path + "\\MiscStatus");
        *out = static_cast<uint32_t>(std::strtoul(status.c_str(), nullptr, 10));
        return S_OK;
    });
}
