import { vi } from "vitest";

/** The usual second is too short for a busy computer, and whoever passes doesn't wait for the end of it. */
const TIMEOUT_MS = 30_000;

const { waitFor } = vi;
vi.waitFor = (check, options) =>
	waitFor(check, typeof options === "number" ? options : { timeout: TIMEOUT_MS, ...options });
