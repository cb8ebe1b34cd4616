// Cells as the office has them, behind the objects that scripts use.

#pragma once

#include <com/sun/star/lang/XMultiServiceFactory.hpp>
#include <com/sun/star/sheet/XSpreadsheet.hpp>
#include <com/sun/star/table/CellRangeAddress.hpp>

#include "members.h"

namespace office {

sal_Int32 countOf(Office& office, const Any& cells, const char* kind);   // their "Rows" or "Columns"
Any cellIn(Office& office, const Any& cells, sal_Int32 row, sal_Int32 column);
com::sun::star::table::CellRangeAddress placeOf(const Any& cells);
com::sun::star::table::CellRangeAddress usedEnd(const Reference<com::sun::star::sheet::XSpreadsheet>& sheet);

// Of a sheet: what has its cells, and its workbook.
Reference<com::sun::star::sheet::XSpreadsheet> sheetOf(Office& office, const Any& page);
Reference<com::sun::star::lang::XMultiServiceFactory> bookOf(Office& office, const Any& page);

}   // namespace office
