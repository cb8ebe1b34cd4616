// `kz dump`: what the compiler has made of an object.

#pragma once

int dumpCommand(int count, char** arguments);
