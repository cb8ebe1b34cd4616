// What the two models of a trace have in common: the sums of it (profile.h) and its tree (trace_tree.h).
//
// A model belongs to a script's object, and ends with it. It gets its file first and is built once. Its nodes get objects for
// scripts when somebody asks for them; these live as long as the model.
//
// While a model is built, an event of the script may hear how far that is. Whatever it does, also to the model, takes effect
// when the building is over.

#pragma once

#include "debug/tracing/answers.h"
#include "debug/tracing/trace_names.h"

namespace tracing {

// Tells an event how many records have been read.
class Progress {
public:
    Progress() = default;
    // `done`, `no_progress_event` or `wrong_progress_event`. The event takes two longs and gives a boolean.
    int32_t listen(obThis* session, ob_obinst* object, const std::string& event, int32_t percentage);
    void begin(uint32_t total);
    bool advance();   // false when the event has said so

private:
    bool tell() const;

    obThis* session_ = nullptr;   // null while nobody listens
    ob_obinst* object_ = nullptr;
    ob_group_class_id type_{};
    ob_vtable_id row_ = ob_vtable_id::none;
    uint32_t percentage_ = 0, step_ = 0, total_ = 0, count_ = 0;
};

class Model : public ScriptBoundObject {
public:
    int32_t setFile(const std::string& name);
    int32_t build(obThis* session, Progress& progress);
    bool isBuilt() const { return isBuilt_; }
    bool isBuilding() const { return isBuilding_; }
    void end();   // also the object's own end; later, while it is being built

    const std::string& fileName() const { return fileName_; }
    const Reader& reader() const { return reader_; }
    uint64_t ticksPerSecond() const { return reader_.header().ticksPerSecond; }
    Names& names() const { return *names_; }
    obThis* session() const { return session_; }

protected:
    std::optional<Record> next(Progress& progress) {
        std::optional<Record> record = reader_.next();
        wasRefused_ = record && !progress.advance();
        if (hasEnded_) return {};
        return record;
    }
    bool wasRefused() const { return wasRefused_; }   // by the event, at the last record
    virtual int32_t read(Progress& progress) = 0;     // all records, from the first one on

private:
    void lostObject() override { end(); }

    Reader reader_;
    std::unique_ptr<Names> names_;
    std::string fileName_;
    obThis* session_ = nullptr;
    bool isBuilt_ = false, isBuilding_ = false, hasEnded_ = false, wasRefused_ = false;
};

// A part of a model.
class Node : public ScriptBoundObject {
public:
    explicit Node(Model& model) : ScriptBoundObject(true), model(model) {}
    ~Node() override;

    Model& model;
};

// ---- functions that both have

int32_t setModelFile(obThis* session, int32_t count, Model* (*make)());
int32_t buildModel(obThis* session, int32_t count, bool isNullAnAnswer);
// Of the file, as soon as it is known.
int32_t giveRecordCount(obThis* session);
int32_t giveFileName(obThis* session);
int32_t giveApplicationName(obThis* session);

// Puts a new array of their objects into the variable that is the first argument. `get` may read the others.
template <class Get>
int32_t giveParts(obThis* session, int32_t count, ob_class_hndl type, bool isThere, Get get) {
    sysfunc::Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    if (!isThere) return giveResult(session, no_model);
    const auto parts = get(arguments);
    if (arguments.anyNull()) return giveResult(session, 0, true);
    assignObjects(session, variable, {parts.begin(), parts.end()}, type);
    return giveResult(session, done);
}

// The model whose function is called, when it is built. Null else.
template <class Kind>
Kind* builtModel(obThis* session) {
    Kind* model = bound_objects::current<Kind>(session);
    return model && model->isBuilt() ? model : nullptr;
}

}   // namespace tracing
