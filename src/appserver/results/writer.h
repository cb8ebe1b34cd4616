// Sends result sets to the server's object "Corvane/TDS", for streams that can't carry any.

#pragma once

#include "appserver/client_library/stub_call.h"
#include "appserver/results/tabular_results.h"

namespace TDS {

inline constexpr char writer_id[] = "IDL:TDS/Writer:1.0";

class Writer {
public:
    explicit Writer(corvane::Reference narrowed) : object_(std::move(narrowed)) {}
    // Both throw what went wrong.
    void write__ResultSets(const TabularResults::ResultSets& sets);
    void write__ResultSet(const TabularResults::ResultSet& rows);

private:
    corvane::Reference object_;
};

}   // namespace TDS
