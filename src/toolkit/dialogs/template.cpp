/*
 * Decodes a stored dialog template into a Template. readTemplate walks the header and then the
 * controls with one Reader, whose position only moves forward, so fields are read in their stored
 * order even when the value is dropped. A failed read does not stop the walk at once; failure is
 * checked before each control and at the end. Creation data stays a view into the given bytes,
 * which must therefore outlive the result.
 */
#include "toolkit/dialogs/template.h"

#include <cstring>

#include "platform/resources.h"
#include "platform/text.h"

namespace platform::dialogs {

namespace {

constexpr uint16_t number_follows = 0xFFFF;
constexpr uint32_t extended_form = 0xFFFF0001;   // another layout, which nobody here writes
constexpr const char* control_classes[] = {"button", "edit", "static", "listbox", "scrollbar", "combobox"};
constexpr uint16_t first_control_class = 0x80;

class Reader {   // after the end it reads zeros, and says that it has failed
public:
    explicit Reader(DialogTemplate bytes) : bytes_(bytes) {}

    template <class Number>
    Number read() {
        Number value = 0;
        if (const auto part = take(sizeof value); !part.empty()) std::memcpy(&value, part.data(), sizeof value);
        return value;
    }
    DialogTemplate take(size_t count) {
        // Compared with what is left, since at_ never passes the end and the subtraction cannot
        // wrap.
        if (count > bytes_.size() - at_) {
            hasFailed_ = true;
            at_ = bytes_.size();
            return {};
        }
        at_ += count;
        return bytes_.subspan(at_ - count, count);
    }
    // Counts from the start of the template, not from the memory address: 30 moves on to 32. A
    // failure must end the loop, because the position then stays at the end, which need not be a
    // multiple of 4.
    void align() {
        while (at_ % 4 != 0 && !hasFailed_) take(1);
    }
    // The caller has already read the first unit to tell text from a number. Text that is cut off
    // ends too, as the reader then gives 0.
    std::string text(uint16_t first) {
        std::u16string wide;
        for (uint16_t unit = first; unit != 0; unit = read<uint16_t>()) wide += static_cast<char16_t>(unit);
        // The first call measures, the second writes; its extra place is for the NUL, which falls
        // on the string's own terminator.
        std::string text(narrowText(nullptr, wide.c_str(), 0), '\0');
        narrowText(text.data(), wide.c_str(), static_cast<uint32_t>(text.size()) + 1);
        return text;
    }
    Name name() {
        const auto first = read<uint16_t>();
        if (first == number_follows) return {{}, read<uint16_t>()};
        return {text(first)};
    }
    bool hasFailed() const { return hasFailed_; }

private:
    DialogTemplate bytes_;
    size_t at_ = 0;
    bool hasFailed_ = false;
};

void readPlace(Reader& from, Item& item) {
    // Stored as signed 16 bits, so 0xFFFF becomes -1.
    for (int32_t* each : {&item.x, &item.y, &item.width, &item.height}) *each = from.read<int16_t>();
}

Item readControl(Reader& from) {
    Item control;
    from.align();
    control.style = from.read<uint32_t>();
    control.extendedStyle = from.read<uint32_t>();
    readPlace(from, control);
    control.id = from.read<uint16_t>();
    control.windowClass = from.name();
    // Numbers below 0x80, and the 0 of a class given as text, wrap to a huge value and fail the
    // test. 0x82 gives 2, "static"; 0x86 gives 6 and stays a number.
    const size_t known = control.windowClass.number - size_t{first_control_class};
    if (known < std::size(control_classes)) control.windowClass = {control_classes[known]};
    control.title = from.name();
    control.creationData = from.take(from.read<uint16_t>());
    return control;
}

}   // namespace

std::optional<Template> readTemplate(DialogTemplate bytes) {
    Template read;
    Reader from(bytes);
    Item& dialog = read.dialog;
    dialog.style = from.read<uint32_t>();
    dialog.extendedStyle = from.read<uint32_t>();
    const auto count = from.read<uint16_t>();
    readPlace(from, dialog);
    from.name();   // a menu, which no dialog here has
    dialog.windowClass = from.name();
    dialog.title = from.name();
    if (dialog.style & DS_SETFONT) {
        read.points = from.read<uint16_t>();
        read.face = from.text(from.read<uint16_t>());
    }
    // Without the check for failure, a damaged count could add up to 65535 empty controls.
    for (uint16_t i = 0; i < count && !from.hasFailed(); ++i) read.controls.push_back(readControl(from));
    if (!from.hasFailed() && dialog.style != extended_form) return read;
    // Empty input keeps the error that is already set, such as the one from dialogResource.
    if (!bytes.empty()) SetLastError(ERROR_INVALID_PARAMETER);
    return std::nullopt;
}

}   // namespace platform::dialogs

platform::DialogTemplate platform::dialogResource(const char* name) {
    const DialogTemplate found = findResource(dialog_resource, name);
    if (found.empty()) SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return found;
}

platform::DialogTemplate platform::dialogInMemory(const void* bytes) {
    constexpr size_t largest = 0x10000;   // reading ends with the last control, long before
    return {static_cast<const std::byte*>(bytes), bytes ? largest : 0};
}
