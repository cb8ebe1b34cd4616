#include "window/running_controls.h"

#include <algorithm>
#include <cstring>

#include "engine/presentation_engine.h"
#include "ole/delivered.h"
#include "platform/near.h"
#include "platform/near_stack.h"
#include "toolkit/message.h"
#include "velmorandine/automation_objects.h"
#include "window/active_objects.h"
#include "window/presentations/rowscape_access.h"
#include "window/rich_text_access.h"

using namespace automation;

namespace {

constexpr int32_t longest_item = 32767;

// What the function writes into a buffer of that size.
template <class Fill>
std::string textFrom(int32_t size, Fill fill) {
    std::string text(static_cast<size_t>(size), '\0');
    fill(text.data(), size);
    text.resize(std::strlen(text.c_str()));
    return text;
}
// The same for one that answers how long the whole text is.
template <class Fill>
std::string wholeText(Fill fill) {
    int32_t length = 255;
    std::string text = textFrom(length + 1, [&](char* buffer, int32_t size) { length = fill(buffer, size); });
    return length > 255 ? textFrom(length + 1, fill) : text;
}
Value valueOf(const std::string& text) {
    return text.empty() ? Value::null() : Value(text);
}

// Each class is known as an interface, too.
template <class Self>
class Access : public Automated<Self> {
public:
    HRESULT QueryInterface(const GUID& id, void** out) override {
        return Automated<Self>::QueryInterface(id == Self::class_id ? IID_IUnknown : id, out);
    }
};

// Of a window that shows a control of a certain class.
template <class Self, FN_SYSCLASS type>
class ControlAccess : public Access<Self> {
public:
    bool attach(HWND window) {
        window_ = window;
        window_ = this->window();
        return window_;
    }
    HWND window() const {   // 0 when there is none
        const FN_CTLDATA* control = FNX_IsVelObject(window_) ? FN_CtlFromHwnd(window_) : nullptr;
        return control && control->type() == type ? window_ : 0;
    }

private:
    HWND window_ = 0;
};

class RowscapeAccess final : public ControlAccess<RowscapeAccess, class_rowscape> {
public:
    static constexpr const GUID& class_id = ole::rowscape_access_class;

    int32_t getCurrentColumn() { return FNX_RowscapeGetCurrentColumn(window()); }
    void setCurrentColumn(int32_t column) { FNX_RowscapeSetCurrentColumn(window(), column); }
    int32_t getCurrentRow() { return FNX_RowscapeGetCurrentRow(window()); }
    void setCurrentRow(int32_t row) { FNX_RowscapeSetCurrentRow(window(), row); }
    int32_t getRowCount() { return FNX_RowscapeGetRowCount(window()); }
    bool selectRow(int32_t row, bool isSelected) { return FNX_RowscapeSelectRow(window(), row, isSelected) == 1; }

    double getItemNumber() {
        double number = 0;
        return FNX_RowscapeGetItemNumber(window(), getCurrentRow(), getCurrentColumn(), &number) == 1 ? number : 0;
    }
    Value getItemString() {
        return valueOf(textFrom(longest_item, [&](char* buffer, int32_t size) {
            FNX_RowscapeGetItemString(window(), getCurrentRow(), getCurrentColumn(), buffer, size);
        }));
    }
    // The month counts from 0. What the item doesn't have is 0.
    bool getItemDateTime(int32_t row, int32_t column, int32_t& year, int32_t& month, int32_t& day, int32_t& hour,
                         int32_t& minute, int32_t& second, int32_t& microsecond) {
        SH_TIME time = {};
        const bool isThere = FNX_RowscapeGetItemDateTime(window(), row, column, &time) == 1;
        const bool hasDate = isThere && time.year != no_date, hasTime = isThere && time.hour != no_time;
        year = hasDate ? time.year + 1900 : 0;
        month = hasDate ? time.month : 0;
        day = hasDate ? time.day : 0;
        hour = hasTime ? time.hour : 0;
        minute = hasTime ? time.minute : 0;
        second = hasTime ? time.second : 0;
        microsecond = hasTime ? time.microseconds : 0;
        return isThere;
    }

    Value describe(const std::string& request) {
        return valueOf(wholeText(
            [&](char* buffer, int32_t size) { return FNX_RowscapeDescribe(window(), request.c_str(), buffer, size); }));
    }
    Value getBandAtPointer() {
        return valueOf(wholeText(
            [&](char* buffer, int32_t size) { return FNX_RowscapeGetBandAtPointer(window(), buffer, size); }));
    }
    bool getObjectAtPointer(std::string& name) {
        name = wholeText(
            [&](char* buffer, int32_t size) { return FNX_RowscapeGetObjectAtPointer(window(), buffer, size); });
        return !name.empty();
    }
    bool getChild(const std::string& name, int32_t& child) {
        child = FNX_RowscapeGetChild(window(), name.c_str());
        return child != 0;
    }
    bool saveAs(int32_t type, bool withHeadings, const std::string& file) {
        return FNX_RowscapeSaveAs(window(), type, file.c_str(), withHeadings) == 1;
    }
    bool setAllEvents() { return FNX_RowscapeSetAllEvents(window()) == 1; }

    // What these two requests tell is the engine's own matter.
    bool engineQuery(int32_t& value) {
        int32_t told = 0;
        const bool isDone = ask(1334, reinterpret_cast<intptr_t>(&told)) >= 1;
        value = told;
        return isDone;
    }
    bool engineTest(const std::optional<Object>&) { return ask(1337, 0) != 0; }

    static std::span<const Member> members() {
        static constexpr Member all[] = {
            method<&RowscapeAccess::attach>("Attach"),
            method<&RowscapeAccess::getCurrentColumn>("GetCurrentColumn"),
            method<&RowscapeAccess::setCurrentColumn>("SetCurrentColumn"),
            method<&RowscapeAccess::getCurrentRow>("GetCurrentRow"),
            method<&RowscapeAccess::setCurrentRow>("SetCurrentRow"),
            method<&RowscapeAccess::getRowCount>("GetRowCount"),
            method<&RowscapeAccess::getBandAtPointer>("GetBandAtPointer"),
            method<&RowscapeAccess::getItemNumber>("GetItemNumber"),
            method<&RowscapeAccess::getItemString>("GetItemString"),
            method<&RowscapeAccess::describe>("Describe"),
            method<&RowscapeAccess::getChild>("GetChild"),
            method<&RowscapeAccess::getItemDateTime>("GetItemDateTime"),
            method<&RowscapeAccess::getObjectAtPointer>("GetObjectAtPointer"),
            method<&RowscapeAccess::saveAs>("SaveAs"),
            method<&RowscapeAccess::selectRow>("SelectRow"),
            method<&RowscapeAccess::engineQuery>("EngineQuery"),
            method<&RowscapeAccess::engineTest>("EngineTest"),
            method<&RowscapeAccess::setAllEvents>("SetAllEvents"),
        };
        return all;
    }

private:
    intptr_t ask(uint32_t request, intptr_t value) const {
        const auto send = presentation_engine::entries().rsSendMessage;
        return window() && send ? send(window(), request, 0, value) : 0;
    }
};

class RichTextAccess final : public ControlAccess<RichTextAccess, class_rich_text> {
public:
    static constexpr const GUID& class_id = ole::rich_text_access_class;

    int32_t lineCount() { return window() ? FNX_RteLineCount(window()) : 0; }
    bool lineLength(int32_t line, int32_t& length) {
        length = window() ? FNX_RteLineLength(window(), line) : 0;
        return window();
    }
    bool getLine(int32_t line, std::string& text) {
        text = window()
                   ? wholeText([&](char* buffer, int32_t size) { return FNX_RteGetLine(window(), line, buffer, size); })
                   : "";
        return !text.empty();
    }

    bool getSelection(int32_t& line, int32_t& position, int32_t& lastLine, int32_t& lastPosition) {
        line = position = lastLine = lastPosition = 0;
        return window() && FNX_RteGetSelection(window(), &line, &position, &lastLine, &lastPosition) == 1;
    }
    bool setSelection(int32_t line, int32_t position, int32_t lastLine, int32_t lastPosition) {
        return window() && FNX_RteSetSelection(window(), line, position, lastLine, lastPosition) > 0;
    }
    // Moves the caret, and tells where it stands.
    bool moveCaret(int32_t line, int32_t position) {
        return line > 0 && position > 0 && window() &&
               SendMessageA(window(), 3056, static_cast<uintptr_t>(position), line) > 0;
    }
    bool caret(int32_t& line, int32_t& position) {
        line = position = 0;
        bool isDone = false;
        onNearStack([&] {   // the control takes addresses of 32 bits
            int32_t values[2] = {};
            const uint32_t record[5] = {nearAddress(&values[0]), nearAddress(&values[1]), 0, 0, 2};
            isDone = window() && SendMessageA(window(), 3012, 0, reinterpret_cast<intptr_t>(record)) > 0;
            line = values[0];
            position = values[1];
        });
        return isDone;
    }

    bool getCharFormat(int32_t& answer, int32_t& styles, int32_t& height, int32_t& color, int32_t& back,
                       int32_t& charSet, int32_t& pitchAndFamily, std::string& face) {
        FNX_CHARFORMAT format = {};
        format.size = sizeof format;
        answer = window() ? static_cast<int32_t>(FNX_RteGetCharFormat(window(), &format)) : 0;
        styles = static_cast<int32_t>(format.styles);
        height = format.height;
        color = static_cast<int32_t>(format.color);
        back = static_cast<int32_t>(format.back);
        charSet = format.charSet;
        pitchAndFamily = format.pitchAndFamily;
        face.assign(format.face, std::ranges::find(format.face, '\0'));
        return window();
    }

    bool getCurrentBand(int32_t& band) {
        band = window() ? FNX_RteGetCurrentBand(window()) : 0;
        return window() && band != -1;
    }
    bool setCurrentBand(int32_t band) { return window() && FNX_RteSetCurrentBand(window(), band) != -1; }

    static std::span<const Member> members() {
        static constexpr Member all[] = {
            method<&RichTextAccess::attach>("Attach"),
            method<&RichTextAccess::lineCount>("LineCount"),
            method<&RichTextAccess::getSelection>("GetSelection"),
            method<&RichTextAccess::setSelection>("SetSelection"),
            method<&RichTextAccess::lineLength>("LineLength"),
            method<&RichTextAccess::getLine>("GetLine"),
            method<&RichTextAccess::getCharFormat>("GetCharFormat"),
            method<&RichTextAccess::moveCaret>("ControlMessage3056"),
            method<&RichTextAccess::caret>("ControlMessage3012"),
            method<&RichTextAccess::getCurrentBand>("GetCurrentBand"),
            method<&RichTextAccess::setCurrentBand>("SetCurrentBand"),
        };
        return all;
    }
};

class ApplicationAccess final : public Access<ApplicationAccess> {
public:
    static constexpr const GUID& class_id = ole::application_access_class;

    double version() { return ole::version.major + ole::version.minor / 10.0; }
    bool versionParts(int32_t& major, int32_t& minor, int32_t& fix, int32_t& build, int32_t& edition) {
        major = ole::version.major;
        minor = ole::version.minor;
        fix = ole::version.fix;
        build = ole::version.build;
        edition = ole::version.edition;
        return true;
    }
    bool isVelObject(HWND window) { return FNX_IsVelObject(window); }
    Value className(HWND window) {
        if (!isVelObject(window)) return Value::null();
        return valueOf(
            wholeText([&](char* buffer, int32_t size) { return FNX_ObjectClassName(window, buffer, size); }));
    }
    int32_t unknownOf(HWND window) {
        uint32_t address = 0;
        return isVelObject(window) && FNX_ObjectIUnknown(window, &address) == 1 ? static_cast<int32_t>(address) : 0;
    }
    bool getControlAccess(HWND window, const std::string& className, Object& access) {
        access = Object();
        const Value name(className);
        GUID classId;
        if (CLSIDFromString(name.text, &classId) < 0 && CLSIDFromProgID(name.text, &classId) < 0) return false;
        if (classId == RowscapeAccess::class_id) return give<RowscapeAccess>(window, access);
        return classId == RichTextAccess::class_id && give<RichTextAccess>(window, access);
    }

    static std::span<const Member> members() {
        static constexpr Member all[] = {
            method<&ApplicationAccess::version>("Version"),
            method<&ApplicationAccess::versionParts>("VersionParts"),
            method<&ApplicationAccess::isVelObject>("IsVelObject"),
            method<&ApplicationAccess::className>("ClassName"),
            method<&ApplicationAccess::unknownOf>("IUnknownOf"),
            method<&ApplicationAccess::getControlAccess>("GetControlAccess"),
        };
        return all;
    }

private:
    template <class Kind>
    static bool give(HWND window, Object& access) {
        Counted<Kind> made;
        *made.out() = new Kind;
        const bool isOne = made->attach(window);
        if (isOne) access = Object(made.get());
        return isOne;
    }
};

template <class Kind>
uint32_t offer() {   // 0 when that fails
    Counted<IClassFactory> factory;
    uint32_t number = 0;
    *factory.out() = new (std::nothrow) Factory<Kind>;
    return factory && CoRegisterClassObject(Kind::class_id, factory.get(), &number) >= 0 ? number : 0;
}

}   // namespace

struct FNX_CLASSFACTORIES {
    uint32_t offers[3];
};

FNX_CLASSFACTORIES* FNX_RegisterClassFactories() {
    return new (std::nothrow)
        FNX_CLASSFACTORIES{{offer<ApplicationAccess>(), offer<RowscapeAccess>(), offer<RichTextAccess>()}};
}

void FNX_RevokeClassFactories(FNX_CLASSFACTORIES* factories) {
    if (!factories) return;
    for (const uint32_t offer : factories->offers)
        if (offer) CoRevokeClassObject(offer);
    delete factories;
}
