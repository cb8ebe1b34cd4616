#include "appserver/results/writer.h"

namespace TDS {

void Writer::write__ResultSets(const TabularResults::ResultSets& sets) {
    corvane::StubCall call("TDS::Writer", "write__ResultSets", object_.get());
    TabularResults_writeResultSets(call.stream(), sets);
    call.send();
    call.finish();
}

void Writer::write__ResultSet(const TabularResults::ResultSet& rows) {
    corvane::StubCall call("TDS::Writer", "write__ResultSet", object_.get());
    TabularResults_writeResultSet(call.stream(), rows);
    call.send();
    call.finish();
}

}   // namespace TDS
