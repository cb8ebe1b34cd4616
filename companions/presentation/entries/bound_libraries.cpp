// What the run time calls by itself to read presentations from libraries and files, and to learn what they use.

#include <cstring>

#include "children.h"
#include "database/pipeline/pipeline.h"
#include "expressions/expression.h"
#include "foundation/containers/list.h"
#include "foundation/text/storage_text.h"
#include "handles.h"
#include "platform/within_memory.h"
#include "rows/state_blobs.h"
#include "text/scanner.h"
#include "text/text.h"

using namespace presentation;

namespace {

std::vector<std::string> namesOf(const char* const* names, int32_t count) {
    std::vector<std::string> out;
    for (int32_t i = 0; names && i < count; ++i)
        if (names[i]) out.emplace_back(names[i]);
    return out;
}

std::string narrow(const char16_t* wide) {
    std::string out(size_t{platform::wideLength(wide)} * 3 + 1, '\0');
    out.resize(platform::narrowText(out.data(), wide, static_cast<uint32_t>(out.size())));
    return out;
}

uint32_t numberFor(const Held& made) {
    return made ? handles::add(made) : 0;
}

}   // namespace

// ---- from libraries

KZ_API void rsSetLibrary(uint32_t object, const char* const* names, int32_t count) {
    withinMemory(0, [&] {
        if (const Held found = handles::find(object)) found->libraries = namesOf(names, count);
        return 0;
    });
}

KZ_API uint32_t rsLoadLibrary(const char* const* names, int32_t count, const char* object, obThis* session) {
    return withinMemory<uint32_t>(0, [&]() -> uint32_t {
        const Held made = loadPresentation(object ? object : "", namesOf(names, count), session);
        if (made && !session && !made->whyEmpty.empty()) return 0;   // without scripts nobody would hear why
        return numberFor(made);
    });
}

KZ_API int32_t rsSaveLibrary(uint32_t object, const char* library, const char* entry) {   // 1 or 0
    return withinMemory(0, [&]() -> int32_t {
        const Held found = handles::find(object);
        return found && library && entry && savePresentation(*found, library, entry);
    });
}

// ---- from `.kwr` files: first what they describe, then the rows

KZ_API uint32_t rsLoadFile(const char16_t* file, obThis* session) {
    return withinMemory<uint32_t>(0, [&] { return file ? numberFor(loadReport(narrow(file).c_str(), session)) : 0; });
}

KZ_API int32_t rsLoadDataProg(const char16_t* file, uint32_t object) {   // 1 or 0
    return withinMemory(0, [&]() -> int32_t {
        const Held found = handles::find(object);
        return found && file && loadRows(*found, narrow(file).c_str());
    });
}

KZ_API int32_t rsLoadData(const char16_t* file, HWND window) {
    return rsLoadDataProg(file, window);
}

// ---- what an application needs that has this presentation: pictures, other presentations, functions

namespace {

std::vector<std::string> usedBy(Presentation& presentation) {
    const Description& description = presentation.description;
    std::vector<std::string> names;
    const auto addFunctions = [&](const Expression& expression) {
        for (const std::string& function : expression.functionsOfApplication()) names.push_back(function + ".fun");
    };
    std::vector<std::string> orders = {description.sort}, expressions = {description.filter};
    for (const Group& group : description.groups) orders.push_back(group.by);
    for (const Part& part : description.parts) {
        if (!part.file.empty()) names.push_back(part.file);
        if (!part.list.object.empty()) names.push_back(part.list.object + ".rso");
        for (const std::string* text :
             {&part.value, &part.validate, &part.graph.category, &part.graph.value, &part.graph.series})
            expressions.push_back(*text);
    }
    std::string mistake;
    for (const std::string& text : orders)
        for (const SortKey& key : compileSort(text, description, {}, mistake)) addFunctions(*key.expression);
    for (const std::string& text : expressions)
        if (const auto expression = text.empty() ? nullptr : compile(text, description, {}, mistake))
            addFunctions(*expression);
    return names;
}

}   // namespace

KZ_API SH_LIST* rsInfoResourceNames(STG_CONTEXT* context, STG_POOL* pool, const char* library,
                                    const char* object) {   // null for none
    return withinMemory<SH_LIST*>(nullptr, [&]() -> SH_LIST* {
        const Held found = loadPresentation(object ? object : "", namesOf(&library, 1), nullptr);
        const std::vector<std::string> names = found ? usedBy(*found) : std::vector<std::string>();
        SH_LIST* list = names.empty() ? nullptr : shlist_new(context, pool);
        for (const std::string& name : names)
            if (char* copy = list ? kzstg_strdup(context, name.c_str(), pool) : nullptr) shlist_insert(list, copy);
        return list;
    });
}

// ---- a grid for columns that the data pipeline describes

KZ_API char* rsSyntaxFromDesc(STG_CONTEXT* context, STG_POOL* pool, const void* columns, uint32_t, uint32_t,
                              const char* prefix, char** out) {
    return withinMemory<char*>(nullptr, [&]() -> char* {
        if (!columns) return nullptr;
        const auto* head = static_cast<const char*>(columns);
        uint16_t count;
        std::memcpy(&count, head + 4, sizeof count);
        const auto* each = reinterpret_cast<const DP_GRID_COLUMN*>(head + 6);
        std::string text = prefix ? prefix : "";
        for (const DP_GRID_COLUMN* end = each + count; each != end; ++each) {
            const std::string name(each->name, strnlen(each->name, sizeof each->name));
            text += "column(name=" + name + " type=string length=" + std::to_string(each->width) +
                    " heading=" + quoted(each->heading.get() ? each->heading.get() : "") + ")\n";
        }
        char* copy = kzstg_strdup(context, text.c_str(), pool);
        if (out) *out = copy;
        return copy;
    });
}

KZ_API void rsSyntaxFree(STG_CONTEXT* context, char* text) {
    if (text) kzstg_fee(context, text);
}

// For tools, which describe a statement with arguments. Pipelines do it without this module.
KZ_API char* rsDefaultArgs(STG_CONTEXT* context, const char* statement, DBI_TRANS_BLOCK* block,
                           const DP_ARGUMENTS* arguments, char** out) {
    char* text = statement ? DP_DefaultStatement(context, statement, block, arguments) : nullptr;
    if (out) *out = text;
    return text;
}

KZ_API void rsDefaultArgsFree(STG_CONTEXT* context, char* text) {
    if (text) kzstg_fee(context, text);
}
