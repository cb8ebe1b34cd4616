/*
 * Makes the documents and controls that a file's types ask for, and gathers their stored images
 * for one library entry. `storeObjects` passes each class type to `add`, which reads its fields,
 * has `store` make the object and append its image, and then writes into the type where that image
 * lies. `write` comes last, since the number of images decides whether the entry is written or
 * deleted. In tolerant mode controls are still made, because their events must be known, but no
 * image is kept and the library stays as it is.
 */
#include "stored_objects.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>

#include "development/compile.h"
#include "event_heads.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/groups.h"
#include "objmgr/library/open.h"
#include "ole/application.h"
#include "ole/controls/control_functions.h"
#include "ole/dialogs/insert_object.h"
#include "toolkit/drawing.h"
#include "toolkit/layout_units.h"

namespace compiler {

namespace {

// Empty for anything but a text that stands there.
std::string textIn(const Variable* field) {
    const auto* text = field && field->initial ? std::get_if<TextLiteral>(&field->initial->what) : nullptr;
    return text ? text->value : "";
}

// `strtol` stops at the first character that is no digit, so 12.5 counts as 12 before the
// conversion.
int32_t pixelsIn(const Variable* field, int32_t kind) {   // 0 for anything but a number that stands there
    const auto* number = field && field->initial ? std::get_if<NumberLiteral>(&field->initial->what) : nullptr;
    return number ? FN_ConvertUnits(static_cast<int32_t>(std::strtol(number->digits.c_str(), nullptr, 10)), kind) : 0;
}

// With its picture a document keeps a view in the size in which it was shown last: so it is shown once as its window will.
void showOnce(KZROICONTROL* control, SIZE size) {
    // A type that states no width or height as a plain number arrives here with 0, and so does
    // every control.
    if (size.cx < 1 || size.cy < 1) return;
    ROIDRAWINFO info;
    // A memory context, so the drawing never reaches the screen.
    info.context = CreateCompatibleDC(0);
    info.rectangle = {0, 0, size.cx, size.cy};
    KZROI_ControlShow(control, &info);
    DeleteDC(info.context);
}

class StoredObjects {
public:
    StoredObjects(GroupNames& names) : names_(names), session_(names.session), group_(names.group) {}
    ~StoredObjects() {
        // Only after a successful `KZROI_Init`, which `add` calls when the first object needs it.
        if (hasBegun_) KZROI_Term();
    }
    // This also rules out copies, so no second destructor can end the library twice.
    StoredObjects& operator=(StoredObjects&&) = delete;

    void add(Type& type, ob_class_hndl handle) {
        const bool isDocument = names_.descendsFrom(handle, "oledocumentcontrol");
        if (!isDocument && !names_.descendsFrom(handle, "activexcontrol")) return;
        Variable *entry = fieldIn(type, "dataentry"), *className = fieldIn(type, "classname");
        // For a control `DataEntry` is not read. When a document has both fields, the file wins
        // and the class is never looked up.
        const std::string file = isDocument ? textIn(entry) : "", program = textIn(className);
        if (file.empty() && program.empty()) return;   // a script or a person fills the place
        if (isDocument && names_.tolerant) return;     // only a control brings something to be known
        // The field that messages point to. It can't be null: its text was found not to be empty.
        Variable& said = file.empty() ? *className : *entry;
        KZROI_OLEUIINSERTOBJECT wanted;
        wanted.isNew = isDocument && file.empty();
        wanted.isFile = !file.empty();
        wanted.isControl = !isDocument;
        if (file.empty() && !findClass(program, &wanted.classId))
            return report(said, "No program offers the class " + program);
        if (wanted.isFile) {
            const char* library = ob_get_group_lib(session_, group_->id);
            const std::string folder = library ? ob_get_source_folder(session_, library) : "";
            // The folder "src" and "prices.ods" give "src/prices.ods". Without a folder the name
            // is left as it stands.
            wanted.file = folder.empty() || folder.ends_with('/') ? folder + file : folder + "/" + file;
            // Tried before the object is made, so that a missing file gets its own message and not
            // the general one below.
            if (!std::ifstream(wanted.file)) return report(said, "There is no file " + file + " beside the source");
        }
        if (!hasBegun_ && KZROI_Init()) return report(said, "Objects of other programs can't be made here");
        hasBegun_ = true;
        const SIZE size{pixelsIn(fieldIn(type, "width"), horizontal_units_to_pixels),
                        pixelsIn(fieldIn(type, "height"), vertical_units_to_pixels)};
        if (!store(wanted, isDocument ? 0 : ob_group_class_id{group_->id, handle}.word(), isDocument ? size : SIZE()))
            return report(said, (wanted.isFile ? "The file " + file : "An object of the class " + program) +
                                    " can't be embedded: its program is missing, or refuses");
        if (!isDocument) takeEvents(type, handle);
        if (names_.tolerant) return;
        // With the type `order`, "prices.ods" gives way to "order.bin" here. The index counts from
        // 0 and grows only after an image was appended, so it matches the image's place in the
        // entry.
        setField(type, "string", "DataEntry", TextLiteral{std::string(group_->nameText()) + ".bin"});
        setField(type, "integer", "DataIndex", NumberLiteral{std::to_string(count_++)});
    }

    // Also when there is nothing any more.
    void write(Position at) {
        if (names_.tolerant) return;
        const char* library = ob_get_group_lib(session_, group_->id);
        std::string entry = lowerCase(group_->nameText()) + ".bin";
        // With no objects and no entry from an earlier run there is nothing to delete, and the
        // library isn't opened for writing.
        if (!library || (!count_ && LMI_FindEntry(session_->heap, entry.data(), library) != 0)) return;
        const library::OpenLibrary opened(session_->heap, library, lmi_read_write);
        if ((count_ ? library::writeWhole(opened.get(), entry, images_, "")
                    : LMI_DeleteEntry(opened.get(), entry.data())) < 0)
            names_.report(at, "The objects of this file can't be stored in " + std::string(library));
    }

private:
    void report(const Variable& field, const std::string& what) {
        if (!names_.tolerant) names_.report(field.at, what);
    }
    static bool findClass(const std::string& name, GUID* out) {
        const BSTR text = SysAllocStringUtf8(name.c_str());
        const HRESULT found = text ? CLSIDFromProgID(text, out) : E_OUTOFMEMORY;
        SysFreeString(text);
        return found >= 0;
    }

    // The calls return 0 on success, and each step runs only if those before it succeeded.
    // Clean-up runs either way, whenever there is a control.
    bool store(const KZROI_OLEUIINSERTOBJECT& wanted, uint32_t eventClass, SIZE size) {
        ROICONTROLCREATEINFO info{};   // without a site nothing runs, as in a window that is being designed
        info.session = session_;
        KZROICONTROL* control = nullptr;
        ROIBINARY image;
        bool isDone =
            !KZROI_ControlCreate(&info, &control) && !KZROI_ControlInsertFromDialogResult(control, &wanted, eventClass);
        // Before the image is taken, which is to contain the view drawn here.
        if (isDone && !names_.tolerant) showOnce(control, size);
        if (isDone && !names_.tolerant) isDone = !KZROI_ControlGetBinary(control, &image) && image.bytes;
        if (isDone && image.bytes) {
            // Each image follows its own size, so the one with index 1 is reached by passing over
            // the first size and as many bytes as it says.
            images_.append(reinterpret_cast<const char*>(&image.size), sizeof image.size);
            images_.append(static_cast<const char*>(image.bytes), image.size);
        }
        if (control) KZROI_ControlFreeBinary(control, &image);
        if (control) KZROI_ControlDestroy(control);
        return isDone;
    }

    // An event that the type declares itself stays as it is, whatever its case: `Click` keeps out
    // a listed `click`. Those added here are compared too, so a name listed twice is taken once.
    void takeEvents(Type& type, ob_class_hndl handle) {
        for (const OB_PROTO_NAME& listed : classes::listRoutines(session_, group_, handle, list_events, false)) {
            Prototype event = eventOf(names_, listed);
            const std::string name = lowerCase(event.name);
            if (std::ranges::any_of(type.events, [&](const Prototype& own) { return lowerCase(own.name) == name; }))
                continue;
            // These events stand nowhere in the text, so they get the position of their type.
            event.at = event.result.at = type.at;
            for (Argument& argument : event.arguments) argument.at = argument.type.at = type.at;
            type.events.push_back(std::move(event));
        }
    }

    GroupNames& names_;
    obThis* session_;
    OB_GROUP* group_;
    std::string images_;   // the entry
    int32_t count_ = 0;    // in it
    bool hasBegun_ = false;
};

}   // namespace

void storeObjects(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types) {
    StoredObjects objects(names);
    for (const DeclaredType& one : types)
        if (one.type->kind == TypeKind::class_type) objects.add(*one.type, one.handle);
    // Called even when no type asked for an object, so that an entry left from before goes away. A
    // file without types has no position to offer for a message.
    objects.write(file.types.empty() ? Position{} : file.types.front().at);
}

}   // namespace compiler
