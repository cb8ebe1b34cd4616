#include "requests.h"
namespace odbc {
bool handleCatalogue(DBI_TRANS_BLOCK&) {
    return false;
}
bool handleProcedures(DBI_TRANS_BLOCK&) {
    return false;
}
bool writeSyntax(DBI_TRANS_BLOCK&) {
    return false;
}
}   // namespace odbc
