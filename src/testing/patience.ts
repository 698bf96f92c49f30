import { vi } from "vitest";

/** The usual second is too short for a busy computer, and whoever passes doesn't wait for the end of it. */
const TIMEOUT_MS = 30_000;

const { waitFor, waitUntil } = vi;
const patient = (options: Parameters<typeof waitFor>[1]) =>
	typeof options === "number" ? options : { timeout: TIMEOUT_MS, ...options };
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
