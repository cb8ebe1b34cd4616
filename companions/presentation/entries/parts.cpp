// Objects for the parts of a presentation: `store.Parts.total.format = "0.00"`, `store.Parts.total.data[3]`.
//
// Such an object has the number of a place in the text (handles.h). A name behind it is an attribute, whose value it gives, or a further
// step, for which there is another object. `data` are the items of a column.

#include <algorithm>
#include "class_fields.h"
#include "control/rich_text.h"
#include "conversion.h"
#include "entries/entries.h"
#include "events.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/array_values.h"
#include "platform/within_memory.h"
#include "rows/items.h"
#include "text/paths.h"
#include "text/scanner.h"
#include "text/text.h"

using namespace presentation;
using namespace sysfunc;

// For field 1 of the object that the control or DataStore gets.
KZ_API uint32_t rsCreateObjectStorage(HWND window, ob_obinst* instance, obThis* session) {
    return withinMemory<uint32_t>(0, [&]() -> uint32_t {
        Held found = handles::find(window);
        if (!found && instance)
            found = handles::find(
                static_cast<uint32_t>(reinterpret_cast<uintptr_t>(ob_get_underlying_object(session, instance))));
        if (!found) return 0;
        found->instance = instance;
        return handles::addPart({found, ""});
    });
}

namespace {

constexpr uint16_t part_class = system_classes::RowscapeObject::class_code;
constexpr uint32_t field_of_storage = 1;
constexpr int32_t gives_nothing = 2;   // neither a failure nor a result

struct Accessed {
    Held presentation;
    std::string path;   // with the name that the call has
};

uint32_t storageOf(obThis* session) {
    ob_obinst* object = calledObject(session);
    return object ? ob_get_ulong_field(session, object, field_of_storage) : 0;
}

// Without a presentation the call has failed, and the error is raised.
Accessed accessed(obThis* session, std::string_view name) {
    const handles::PartAccess part = handles::findPart(storageOf(session));
    Accessed found{part.presentation.lock(),
                   part.path.empty() ? std::string(name) : part.path + "." + std::string(name)};
    if (!found.presentation) fail(session, error_null_object);
    return found;
}

// Numbers and flags as such: a format "0" is a text.
int32_t giveDescribed(obThis* session, const Held& presentation, const std::string& path, const std::string& value) {
    Form form = isSameName(path, "rowscape.columns") ? Form::number : Form::text;
    visitAttribute(presentation->description, path, [&](const auto&, const auto& attribute) { form = attribute.form; });
    if (form == Form::flag) return giveBoolean(session, isSameName(value, "yes"));
    const bool isNumber = form == Form::number || form == Form::color;
    const std::optional<Value> number = isNumber ? plainValue(value, Type::whole) : std::nullopt;
    return number ? giveValue(session, *number) : giveText(session, value);
}

// The column whose items `path` names, `total.data`; 0 for none.
uint32_t columnOfData(const Held& presentation, std::string_view path) {
    const size_t point = path.rfind('.');
    const bool isData = point != path.npos && isSameName(path.substr(point + 1), "data");
    return isData ? presentation->description.findColumn(path.substr(0, point)) : 0;
}

// The row of `data[3]`; 0 for other subscripts.
uint32_t rowOf(obThis* session, Arguments& arguments) {
    const int32_t count = arguments.number();
    ob_narray* subscripts = arrayIn(session, arguments.cell());
    if (count != 1 || !subscripts || ot_array_num_items(session, subscripts) < 1) return 0;
    const OB_DATA_NODE* first = ot_array_index(session, subscripts, 0);
    return first && first->longValue > 0 ? static_cast<uint32_t>(first->longValue) : 0;
}

}   // namespace

SYSTEM_FUNCTION(rsGetProperty) {   // (name)
    Arguments arguments(session, count);
    const auto [presentation, path] = accessed(session, arguments.text());
    if (!presentation) return 0;
    describeRichText(*presentation);
    if (const std::optional<std::string> value = describe(presentation->description, path))
        return giveDescribed(session, presentation, path, *value);
    return isPath(presentation->description, path) ? giveObject(session, objectFor(*presentation, path), part_class)
                                                   : fail(session, error_property_unresolved);
}

SYSTEM_FUNCTION(rsSetProperty) {   // (name, value)
    Arguments arguments(session, count);
    const auto [presentation, path] = accessed(session, arguments.text());
    if (!presentation) return 0;
    const std::string value = plainText(valueOf(session, arguments.cellWithText()));
    const std::string mistake = changeText(*presentation, path + "=" + quoted(value));
    return mistake.empty() ? gives_nothing : fail(session, error_property_unresolved);
}

SYSTEM_FUNCTION(rsGetPropertyItem) {   // (name, number of subscripts, subscripts)
    Arguments arguments(session, count);
    const auto [presentation, path] = accessed(session, arguments.text());
    if (!presentation) return 0;
    const uint32_t row = rowOf(session, arguments), column = columnOfData(presentation, path);
    const Place place = presentation->rows->placeOf(row);
    if (!column) return fail(session, error_property_unresolved);
    return place == no_place ? fail(session, error_array_boundary)
                             : giveValue(session, presentation->rows->item(place, column));
}

SYSTEM_FUNCTION(rsSetPropertyItem) {   // (name, number of subscripts, subscripts, value)
    Arguments arguments(session, count);
    const auto [presentation, path] = accessed(session, arguments.text());
    if (!presentation) return 0;
    const uint32_t row = rowOf(session, arguments), column = columnOfData(presentation, path);
    if (!column) return fail(session, error_property_unresolved);
    const bool good =
        setItem(*presentation, presentation->rows->placeOf(row), column, valueOf(session, arguments.cellWithText()));
    return good ? gives_nothing : fail(session, error_array_boundary);
}

// (name, number of arguments, arguments): the function of that name of the control or DataStore
SYSTEM_FUNCTION(rsInvokeMethod) {
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    const int32_t given = arguments.number();
    ob_narray* values = arrayIn(session, arguments.cell());
    const Held presentation = handles::findPart(storageOf(session)).presentation.lock();
    ob_obinst* owner = presentation ? presentation->instance : nullptr;
    if (!owner) return fail(session, error_name_not_found);
    std::vector<OB_DATA_NODE> copies;
    for (int32_t i = 0; i < given && values && static_cast<uint32_t>(i) < ot_array_num_items(session, values); ++i)
        rtDataCopy(session, &copies.emplace_back(), ot_array_index(session, values, static_cast<uint32_t>(i)), 1);
    OB_DATA_NODE result = null_any;
    if (ob_invoke_dynamic(owner, nullptr, 0, name.c_str(), static_cast<int32_t>(copies.size()), copies.data(),
                          &result) < 0)
        return 0;
    ot_set_return_val(session, &result);
    return 1;
}

SYSTEM_FUNCTION(rsDestroyObjectStorage) {
    handles::forgetPart(storageOf(session));
    return gives_nothing;
}
