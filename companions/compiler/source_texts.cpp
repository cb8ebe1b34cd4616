#include "source_texts.h"

#include <algorithm>
#include <cstring>

#include "foundation/memory/storage.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/source.h"

namespace compiler {

namespace {

// Where each line begins; one more for the end.
std::vector<size_t> lineStarts(std::string_view text) {
    std::vector<size_t> starts = {0};
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '\n') starts.push_back(i + 1);
    if (starts.back() != text.size()) starts.push_back(text.size());
    return starts;
}

// Without the last line end, since each text is written with one, and with one empty line before it at most: so a
// source that is stored again and again stays as it is.
std::string storedForm(std::string_view text) {
    if (text.ends_with('\n')) text.remove_suffix(1);
    if (text.ends_with('\r')) text.remove_suffix(1);
    const size_t begin = std::min(text.find_first_not_of("\r\n"), text.size());
    return (begin ? "\r\n" : "") + std::string(text.substr(begin));
}

// The lines between the first and the last word of a block.
std::string_view inside(std::string_view text, std::string_view opening) {
    const size_t begin = text.find('\n', lowerCase(text).find(opening));
    const size_t end = lowerCase(text).rfind("end " + std::string(opening));
    return begin == text.npos || end == text.npos || end <= begin ? "" : text.substr(begin + 1, end - begin - 1);
}

}   // namespace

void keepTexts(GroupNames& names, std::string_view text, const Declarations& declarations) {
    obThis* session = names.session;
    OB_GROUP* group = names.group;
    // The text is given away, and its length counts the NUL.
    auto give = [&](std::string_view part, auto&& store) {
        const auto length = static_cast<uint32_t>(part.size() + 1);
        auto* copy = static_cast<char*>(kzstg_alc(session->heap, length, session->work_pool));
        if (!copy) return;
        std::memcpy(copy, part.data(), part.size());
        copy[part.size()] = 0;
        store(copy, length);
    };
    const std::vector<size_t> starts = lineStarts(text);
    auto lines = [&](const FilePart& part) {
        const size_t last = std::min<size_t>(static_cast<size_t>(part.lastLine), starts.size() - 1);
        const size_t first = std::min<size_t>(static_cast<size_t>(part.firstLine) - 1, last);
        return text.substr(starts[first], starts[last] - starts[first]);
    };

    // Where the group keeps it.
    auto keep = [&](const std::string& part, char*& place, uint32_t& length) {
        place = static_cast<char*>(kzstg_alc(session->heap, static_cast<uint32_t>(part.size() + 1), group->pool));
        length = place ? static_cast<uint32_t>(part.size() + 1) : 0;
        if (place) std::memcpy(place, part.c_str(), part.size() + 1);
    };

    size_t type = 0, routine = 0, prototypes = 0;
    const ob_group_class_id main = {group->id, declarations.mainClass()};
    for (const FilePart& part : splitFile(text)) {
        const std::string whole = storedForm(lines(part));
        switch (part.kind) {
        case PartKind::forward:
            give(inside(lines(part), "forward"),
                 [&](char* copy, uint32_t length) { ob_init_source(session, group->id, copy, length - 1); });
            break;
        case PartKind::globals:
            give(whole, [&](char* copy, uint32_t length) { ob_store_global_src(session, group->id, copy, length); });
            break;
        case PartKind::shared:
            give(whole, [&](char* copy, uint32_t length) { ob_store_shared_src(session, group->id, copy, length); });
            break;
        case PartKind::externals:
            give(whole, [&](char* copy, uint32_t length) { ob_store_prototype_source(session, main, copy, length); });
            break;
        case PartKind::type:
            if (ob_class_hndl handle = declarations.classOf(type++); handle != no_class)
                give(whole, [&](char* copy, uint32_t length) {
                    ob_store_source(session, {group->id, handle}, copy, length);
                });
            break;
        case PartKind::routine: {
            const Declarations::Body* body = declarations.bodyOf(routine++);
            OB_GROUP* own = group;
            ob_class_entry* entry = body ? ob_get_class_entry(session, &own, body->type) : nullptr;
            ob_routine* target = entry ? ob_open_routine(session, entry, body->module) : nullptr;
            if (target) keep(whole, target->source, target->sourceLength);
            ob_close_routine(session);
            break;
        }
        case PartKind::prototypes: {
            // As they were written, until a tool changes a function. A class without any gets them from its functions.
            const ob_class_hndl handle = declarations.classOfPrototypes(prototypes++);
            OB_GROUP* own = group;
            ob_class_entry* entry = handle == no_class ? nullptr : ob_get_class_entry(session, &own, handle);
            if (!entry || own != group) break;
            keep(whole, entry->forwardProtos, entry->forwardProtosLength);
            if (entry->forwardProtos) entry->slot->flags |= slot_has_forward_protos;
            break;
        }
        case PartKind::rest: break;
        }
    }
}

}   // namespace compiler
