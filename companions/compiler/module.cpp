// The functions that the run time and the tools find in this module by name (objmgr/groups/compiler_library.h).
//
// No exception leaves them: a fault that nobody expected becomes a message, as memory that runs out does.
// They work on the session's thread. Only an expression that a debugger asks for runs scripts (evaluation.h).

#include <exception>
#include <string>
#include <utility>

#include "compiler_context.h"
#include "evaluation.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/source.h"
#include "routine_code.h"
#include "sessions/lifetime.h"
#include "source_texts.h"

using namespace compiler;

namespace {

const char* messageText(int32_t number) {
    switch (number) {
    case compiler_no_room: return "There is no room for another class";
    case compiler_not_readable: return "It can't be opened or read";
    case compiler_not_split: return "The source can't be divided into its parts";
    case compiler_unset_variable: return "A variable is used before it is known";
    default: return "It can't be compiled";
    }
}

// Runs the body; what it throws becomes a message and 0.
template <class Body>
auto guarded(CompilerContext* compiler, Body&& body) noexcept -> decltype(body()) {
    try {
        return body();
    } catch (const std::exception& error) {
        try {
            if (compiler) compiler->diagnostics.report("", {}, std::string("The compiler has failed: ") + error.what());
        } catch (...) {   // no memory for the message
        }
    }
    return {};
}

// "main.srw" for the group in main.win
std::string sourceName(const OB_GROUP& group) {
    std::string name = group.nameText();
    const std::string entry = group.entryName ? group.entryName : "";
    const size_t point = entry.rfind('.');
    return point == entry.npos || point + 1 == entry.size() ? name : name + ".sr" + entry[point + 1];
}

void setBuildState(OB_GROUP* group, OB_BUILD_STATE state) {
    group->flags = static_cast<uint16_t>((group->flags & ~(7 << 2)) | state << 2);
}

bool compileGroup(CompilerContext* compiler, OB_GROUP* group, const std::string& text, int32_t pass) {
    const size_t before = compiler->diagnostics.faults();
    const std::string name = sourceName(*group);
    SourceFile file = parseFile(text, name, compiler->diagnostics);
    // Code for a text that was not understood would only bring messages that follow from the first ones.
    if (compiler->diagnostics.faults() > before) return false;

    GroupNames names(compiler->session, group, name, compiler->diagnostics, pass == pass_types);
    Declarations declarations(names, file);
    declarations.declare();
    if (pass != pass_types)
        for (const Declarations::Body& body : declarations.bodies()) {
            // What the compiler adds comes last, and has no faults of its own.
            if (body.routine->isAdded && compiler->diagnostics.faults() > before) break;
            RoutineCode(names, body.type, body.hasObject).compile(*body.routine, body.module);
        }
    if (compiler->diagnostics.faults() > before) return false;
    declarations.finish();
    keepTexts(names, text, declarations);
    setBuildState(group, pass == pass_types ? build_partial : build_complete);
    return compiler->diagnostics.faults() == before;
}

}   // namespace

KZ_API CompilerContext* cm_get_curr_this(obThis* session) {
    return guarded(session->compiler_ctx, [&] {
        if (!session->compiler_ctx) session->compiler_ctx = new CompilerContext{session, {}};
        return session->compiler_ctx;
    });
}

KZ_API void cm_end_session(obThis* session) {
    delete std::exchange(session->compiler_ctx, nullptr);
    delete static_cast<SourceScanner*>(std::exchange(session->scan_state, nullptr));
}

KZ_API void cm_free_error_list(CompilerContext* compiler) {
    if (compiler) compiler->diagnostics.clear();
}

KZ_API int32_t cm_get_error(CompilerContext* compiler, uint32_t index, CM_ERROR* out) {
    if (!compiler || index >= compiler->diagnostics.all().size()) return 0;
    const Diagnostic& found = compiler->diagnostics.all()[index];
    *out = {found.file.c_str(), found.at.line, found.at.column, found.message.c_str(),
            found.missing.empty() ? nullptr : found.missing.c_str()};
    return 1;
}

KZ_API void _cm_compiler_error(CompilerContext* compiler, int32_t message, const char* text) {
    guarded(compiler, [&] {
        if (compiler) compiler->diagnostics.report(text ? text : "", {}, messageText(message));
        return 0;
    });
}

KZ_API int32_t cm_src_block_compile(CompilerContext* compiler, uint32_t groupId, char* const* texts, const uint32_t*,
                                    uint32_t count, int32_t pass) {
    return guarded(compiler, [&]() -> int32_t {
        OB_GROUP* group = groupOf(compiler->session, static_cast<uint16_t>(groupId));
        if (!group) return 0;
        // The blocks cover the source without gaps, so lines count as in the file.
        std::string text;
        for (uint32_t i = 0; i < count; ++i) text += texts[i];
        SessionMode compiling(compiler->session, mode_compiling);
        return compileGroup(compiler, group, text, pass);
    });
}

// ---- for a debugger

KZ_API int64_t cm_evaluate_expression(CompilerContext* compiler, const char* expression, OB_DATA_NODE* result) {
    return guarded(compiler, [&]() -> int64_t { return evaluate(*compiler, expression, result); });
}

// ---- splitting a source

KZ_API SourceScanner* scn_init(SH_DBG*, STG_CONTEXT*) {
    return guarded(nullptr, [] { return new SourceScanner{}; });
}

KZ_API int32_t scn_source(SourceScanner* scanner, int32_t (*nextByte)()) {
    return guarded(nullptr, [&]() -> int32_t {
        constexpr uint32_t first_kind = block_forward - static_cast<uint32_t>(PartKind::forward);
        static_assert(first_kind + static_cast<uint32_t>(PartKind::rest) == block_rest);
        std::string text;
        for (int32_t byte = nextByte(); byte > 0; byte = nextByte()) text += static_cast<char>(byte);
        static thread_local std::vector<OB_SOURCE_BLOCK> blocks;
        blocks.clear();
        for (const FilePart& part : splitFile(text)) {
            const auto last = static_cast<uint32_t>(part.lastLine);
            if (part.kind == PartKind::rest && !blocks.empty())
                blocks.back().lastLine = last;
            else
                blocks.push_back(
                    {first_kind + static_cast<uint32_t>(part.kind), static_cast<uint32_t>(part.firstLine), last});
        }
        scanner->blockCount = static_cast<uint32_t>(blocks.size());
        scanner->blocks = blocks.data();
        return 1;
    });
}

// ---- machine code: applications run as p-code here

KZ_API void* cm_gen_exe_setup(obThis* session, KZ_BUILD_PARAMETERS*) {
    if (CompilerContext* compiler = cm_get_curr_this(session))
        guarded(compiler, [&] {
            compiler->diagnostics.report("", {}, "Machine code is not made on this machine: build p-code instead");
            return 0;
        });
    return nullptr;
}
KZ_API int32_t cm_gen_group_code(obThis*, KZ_BUILD_PARAMETERS*, uint32_t) {
    return 0;
}
KZ_API int32_t cm_gen_finish_up(obThis*, KZ_BUILD_PARAMETERS*, int32_t) {
    return 0;
}

// Programs of this machine have no resources of their own: the library that is appended to the program holds them.
KZ_API int32_t cm_addResourcesToExe(STG_CONTEXT*, const char*, const char*, int32_t, KZ_BUILD_PARAMETERS*) {
    return 1;
}
