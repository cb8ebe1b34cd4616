// `kz build`: an application's executable and the libraries that it needs.

#pragma once

int buildCommand(int count, char** arguments);
