// The sources of an application as they are now, and what is known of them since they were compiled last.
//
// A source is compiled anew when its text has changed, or a document that it names. Its head is all that others see of it: ancestor,
// fields with their first values, functions and events with their arguments. The compiler stores just that before it compiles scripts, so
// a head is known by those bytes. With another head, all sources are compiled too whose compilation has looked at it. And everything
// is compiled when a source came, went or got another name, since names may mean something else then, or with another compiler.
//
// The libraries are then the same as if all had been compiled. That rests on two things: a class has the same bytes whenever it is compiled,
// so nothing of the session is stored in it, such as ids of groups; and whatever the compiler looks at, it loads (`ob_get_used_entries`).
//
// Contents decide, not times. `build/parts` has them as hashes, together with those of the libraries that they belong to.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "project.h"

namespace project {

struct Part {
    const Source* source = nullptr;
    size_t library = 0;   // of the project's
    std::string text;
    std::vector<std::filesystem::path> documents;   // a window begins with what is in them
    uint64_t content = 0;                           // the hash of both
    uint64_t head = 0;
    std::vector<uint32_t> uses;   // the parts that its compilation has looked at
    bool isStale = true;          // and has to be compiled

    bool isClass() const { return !isPresentation(*source) && !isPipeline(*source); }
    std::string compiledName() const { return source->object + source->kind; }   // of the entry
    std::vector<std::string> entryNames() const;                                 // all that a library may have of it
};

uint64_t hashOf(std::string_view bytes);

bool readParts(const Project& project, std::vector<Part>& out);   // false after saying why
// Finds out which parts are as they were when they were compiled. None is when the libraries aren't those of that time.
void recallParts(const Project& project, std::vector<Part>& parts);
bool rememberParts(const Project& project, const std::vector<Part>& parts);   // false when that can't be written
void forgetParts();
// Marks those as stale that have looked at one whose head has changed. False when there are none.
bool spread(std::vector<Part>& parts, const std::vector<bool>& hasNewHead);

}   // namespace project
