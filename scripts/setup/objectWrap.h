// Goes before each file of the database driver that is compiled here. Newer headers of Node have its objects sign off from
// their environment, which ends the process when they are collected while no script runs.
#include <node.h>
#define AddEnvironmentCleanupHook(...)
#define RemoveEnvironmentCleanupHook(...)
#include <node_object_wrap.h>
#undef AddEnvironmentCleanupHook
#undef RemoveEnvironmentCleanupHook
