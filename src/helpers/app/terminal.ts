/**
 * The process's own console. Everything else goes through `debugLogger`; this is for the few lines
 * that come before it can work, or that tell why it can't.
 */
export const terminal: Pick<Console, "log" | "warn" | "error"> = console;
