// What is traced of values that are written or read, one line each; nested ones are indented.

#pragma once

#include <cstdio>
#include <string>

#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "velmorandine/transport.h"

class ValueTrace {
public:
    explicit ValueTrace(SMI_TRACE_OPTIONS* to) : to_(to && to->IsOn(trace_dump_args) ? to : nullptr) {}

    explicit operator bool() const { return to_; }
    template <class... Values>
    void line(const char* format, Values... values) const {
        if (to_) to_->Printf(trace_dump_args, (std::string(format) + "\r\n").c_str(), values...);
    }

    class Nested {
    public:
        explicit Nested(const ValueTrace& trace) : to_(trace.to_) {
            if (to_) to_->Indent(trace_dump_args);
        }
        ~Nested() {
            if (to_) to_->Outdent(trace_dump_args);
        }
        Nested& operator=(Nested&&) = delete;

    private:
        SMI_TRACE_OPTIONS* to_;
    };

    static std::string textOf(const SH_DEC& value) {
        char text[40] = "";
        ConvDecimalToAscii(text, &value);
        return text;
    }
    static std::string textOf(const SH_TIME& value) {
        char text[80];
        std::snprintf(text, sizeof text, "%d/%d/%04d %d:%d:%d.%04d", value.month + 1, value.day, value.year + 1900,
                      value.hour, value.minute, value.second, value.microseconds);
        return text;
    }

private:
    SMI_TRACE_OPTIONS* to_;
};
