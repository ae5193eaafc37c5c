/*
 * Holds the hook table, constant-initialised, so its defaults stand before any dynamic initialiser
 * runs.
 */
#include "Source/Document/DocumentHooks.h"

constinit DocumentHooks document_hooks;
