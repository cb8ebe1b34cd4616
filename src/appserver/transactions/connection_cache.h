// What passes between database drivers and the server's connection manager, `libcvcm.dll`.
//
// The run time hands these words on as they are (`KZROI_TxnServerGetConnection` and its like): what they mean is agreed on here alone.

#pragma once

#include <cstdint>

#include "velmorandine/export.h"

using CacheWord = uintptr_t;

KZ_API CacheWord CorvCmGetCachebyUser(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);
KZ_API CacheWord CorvCmGetCachebyName(CacheWord, CacheWord);
KZ_API CacheWord CorvCmGetConnectionEx(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                       CacheWord);
KZ_API CacheWord CorvCmGetConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);
KZ_API CacheWord CorvCmGetProxyConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                          CacheWord);
KZ_API CacheWord CorvCmReleaseConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);

// The same words, through the run time; 0 outside a server.
KZ_API CacheWord KZROI_TxnServerGetCachebyUser(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerGetCachebyName(CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerGetConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                              CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerGetProxyConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                                   CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerReleaseConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                                  CacheWord);
