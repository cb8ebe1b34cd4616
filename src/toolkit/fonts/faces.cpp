/*
 * Finds the typeface for a face name, weight and slant, and notes which of the two the file lacks.
 * `findFace` goes from the fixed table to an exact name that fontconfig knows, then to one of
 * three families chosen by pitch; `faceWith` starts from a character instead. Both keep their
 * results in one shared `Known` and hold its lock while they use it. `listFaces` joins the table's
 * listed names with fontconfig's and keeps nothing.
 */
#include "toolkit/fonts/faces.h"

#include <fontconfig/fontconfig.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <memory>
#include <set>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/text.h"
#include "toolkit/font.h"

namespace platform::drawing {

namespace {

// These values index `own_files`, `own_families` and `own_kinds`, so the order here and in those
// three arrays must stay the same.
enum Own : uint8_t { sans, serif, mono };

struct OwnName {
    const char* name;
    Own font;
    bool listed;   // for people to choose; the others are old names for the same
};
// Names are compared whole and without regard to case, before fontconfig is asked. An installed
// font of the same name is therefore not what `findFace` returns.
constexpr OwnName own_names[] = {
    {"Arial", sans, true},         {"Courier", mono, false},   {"Courier New", mono, true},
    {"Fixedsys", mono, false},     {"Helv", sans, false},      {"Helvetica", sans, false},
    {"MS Sans Serif", sans, true}, {"MS Serif", serif, false}, {"Small Fonts", sans, true},
    {"System", sans, true},        {"Terminal", mono, false},  {"Times New Roman", serif, true},
    {"Tms Rmn", serif, false},
};
constexpr const char* own_files[] = {"LiberationSans", "LiberationSerif", "LiberationMono"};
constexpr const char* own_families[] = {"Liberation Sans", "Liberation Serif", "Liberation Mono"};
constexpr uint8_t own_kinds[] = {VARIABLE_PITCH | FF_SWISS, VARIABLE_PITCH | FF_ROMAN, FIXED_PITCH | FF_MODERN};

// Owns the fontconfig pattern, which may be null. The deleted assignment also rules out copying,
// so no pattern is destroyed twice.
struct Pattern {
    FcPattern* const pattern;
    explicit Pattern(FcPattern* pattern) : pattern(pattern) {}
    ~Pattern() {
        if (pattern) FcPatternDestroy(pattern);
    }
    Pattern& operator=(Pattern&&) = delete;

    // The string still belongs to the pattern, hence the copy. An empty result also means that
    // there is no value at `which`, and `machineFace` ends its search on that.
    std::string text(const char* property, int which = 0) const {
        FcChar8* value;
        if (!pattern || FcPatternGetString(pattern, property, which, &value) != FcResultMatch) return {};
        return reinterpret_cast<const char*>(value);
    }
    // A property that is missing leaves the 0 in place, which as a slant means roman.
    int number(const char* property) const {
        int value = 0;
        if (pattern) FcPatternGetInteger(pattern, property, 0, &value);
        return value;
    }
};

// Adds to `wanted`, which stays the caller's; the result is a new pattern for the caller to
// destroy. Both substitutions have to come before the match, as fontconfig requires.
FcPattern* bestMatch(FcPattern* wanted, bool bold, bool italic) {
    FcPatternAddInteger(wanted, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    return FcFontMatch(nullptr, wanted, &result);
}

// A bold request answered by a regular file (80, below demibold's 180) sets `makeBold`. An oblique
// file isn't roman, so it isn't slanted a second time.
Face faceOf(const Pattern& found, bool bold, bool italic) {
    return {Typeface::open(found.text(FC_FILE), found.number(FC_INDEX)),
            bold && found.number(FC_WEIGHT) < FC_WEIGHT_DEMIBOLD, italic && found.number(FC_SLANT) == FC_SLANT_ROMAN};
}

// A font of the machine with that name. Without `exactly` any that it would offer.
Face machineFace(const std::string& name, bool bold, bool italic, bool exactly) {
    const Pattern wanted(FcPatternCreate());
    FcPatternAddString(wanted.pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(name.c_str()));
    const Pattern found(bestMatch(wanted.pattern, bold, italic));
    bool same = !exactly;
    // Fontconfig answers with the nearest font even when the name is unknown, so the answer has to
    // prove itself. A font can carry several family names, for instance in different languages,
    // and a match with one of them is enough.
    for (int i = 0; !same; ++i) {
        const std::string family = found.text(FC_FAMILY, i);
        if (family.empty()) return {};
        same = !_stricmp(family.c_str(), name.c_str());
    }
    return faceOf(found, bold, italic);
}

// Each form has a file of its own, so both flags stay false. When neither folder has a readable
// one, fontconfig may offer a substitute of any name.
Face ownFace(Own font, bool bold, bool italic) {
    const char* form = bold ? (italic ? "-BoldItalic.ttf" : "-Bold.ttf") : italic ? "-Italic.ttf" : "-Regular.ttf";
    for (const char* folder : {"/usr/share/fonts/truetype/liberation/", "/usr/share/fonts/truetype/liberation2/"}) {
        const std::string file = std::string(folder) + own_files[font] + form;
        if (access(file.c_str(), R_OK) == 0)
            if (const Typeface* typeface = Typeface::open(file)) return {typeface};
    }
    return machineFace(own_families[font], bold, italic, false);
}

struct Known {
    CRITICAL_SECTION lock;
    // The number beside the name is the form: 1 for bold, 2 for italic, 3 for both.
    std::map<std::pair<std::string, int32_t>, Face> faces;
    std::vector<std::pair<int32_t, Face>> others;     // that have what the chosen ones lack, by form
    std::set<std::pair<uint32_t, int32_t>> missing;   // characters that were looked for
};

}   // namespace

Face findFace(const std::string& name, bool bold, bool italic, uint8_t pitchAndFamily) {
    for (const OwnName& own : own_names)
        if (!_stricmp(own.name, name.c_str())) return ownFace(own.font, bold, italic);
    if (!name.empty()) {
        Known& known = lasting<Known>();
        Locked locked(known.lock);   // asking the machine takes long
        // A name that isn't found stays here too, with a null typeface, so fontconfig is asked
        // once for each name and form.
        auto [entry, isNew] = known.faces.try_emplace({name, bold | italic << 1});
        if (isNew) entry->second = machineFace(name, bold, italic, true);
        if (entry->second.typeface) return entry->second;
    }
    const uint8_t family = pitchAndFamily & 0xF0;
    // Pitch counts before family: 0x11, fixed and roman, gives `mono`, while 0x12 gives `serif`.
    const Own font = (pitchAndFamily & 3) == FIXED_PITCH || family == FF_MODERN ? mono
                     : family == FF_ROMAN                                       ? serif
                                                                                : sans;
    return ownFace(font, bold, italic);
}

// Of several the Japanese one, since others write many of the same characters in their own way.
Face faceWith(uint32_t code, bool bold, bool italic) {
    Known& known = lasting<Known>();
    Locked locked(known.lock);
    const int32_t form = bold | italic << 1;
    // A face found for one character often has the next one as well, which saves a search.
    for (const auto& [style, face] : known.others)
        if (style == form && face.typeface && face.typeface->glyphOf(code)) return face;
    // Entered before the search, whatever its outcome. A character that was found is met by the
    // loop above next time, so only a failed one comes back to this line and ends here.
    if (!known.missing.insert({code, form}).second) return {};
    const Pattern wanted(FcPatternCreate());
    FcCharSet* characters = FcCharSetCreate();
    FcCharSetAddChar(characters, code);
    FcPatternAddCharSet(wanted.pattern, FC_CHARSET, characters);
    // The pattern holds its own reference to the set; this gives up ours.
    FcCharSetDestroy(characters);
    FcPatternAddString(wanted.pattern, FC_LANG, reinterpret_cast<const FcChar8*>("ja"));
    const Face face = faceOf(Pattern(bestMatch(wanted.pattern, bold, italic)), bold, italic);
    // The best match may still lack the character, so the typeface itself is asked before the face
    // is kept.
    if (!face.typeface || !face.typeface->glyphOf(code)) return {};
    known.others.push_back({form, face});
    return face;
}

std::vector<ListedFace> listFaces() {
    std::vector<ListedFace> faces;
    for (const OwnName& own : own_names)
        if (own.listed) faces.push_back({own.name, own_kinds[own.font]});
    const Pattern all(FcPatternCreate());
    FcPatternAddBool(all.pattern, FC_SCALABLE, FcTrue);
    FcObjectSet* wanted = FcObjectSetCreate();
    FcObjectSetAdd(wanted, FC_FAMILY);
    FcObjectSetAdd(wanted, FC_SPACING);
    FcFontSet* found = FcFontList(nullptr, all.pattern, wanted);
    FcObjectSetDestroy(wanted);
    for (int i = 0; found && i < found->nfont; ++i) {
        FcChar8* name;
        // Stays as it is for fonts that state no spacing.
        int spacing = FC_PROPORTIONAL;
        if (FcPatternGetString(found->fonts[i], FC_FAMILY, 0, &name) != FcResultMatch) continue;
        FcPatternGetInteger(found->fonts[i], FC_SPACING, 0, &spacing);
        const std::string text = reinterpret_cast<const char*>(name);
        // The limit includes the NUL: 31 bytes pass, 32 don't.
        if (text.size() >= face_size) continue;   // nobody could ask for it
        faces.push_back({text, spacing == FC_PROPORTIONAL ? VARIABLE_PITCH : FIXED_PITCH});
    }
    if (found) FcFontSetDestroy(found);
    const auto before = [](const ListedFace& a, const ListedFace& b) {
        return _stricmp(a.name.c_str(), b.name.c_str()) < 0;
    };
    // The table's names were put in first, and a stable sort leaves them before equal names of the
    // machine. `unique` keeps the first of each run, so "Arial" keeps the table's family bits.
    std::stable_sort(faces.begin(), faces.end(), before);
    const auto same = [](const ListedFace& a, const ListedFace& b) {
        return !_stricmp(a.name.c_str(), b.name.c_str());
    };
    faces.erase(std::unique(faces.begin(), faces.end(), same), faces.end());
    return faces;
}

}   // namespace platform::drawing
