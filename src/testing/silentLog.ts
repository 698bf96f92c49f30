import type { Log } from "#utils/lib/log.ts";

/** For tests that don't look at what is logged. */
export const silentLog: Log = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };
