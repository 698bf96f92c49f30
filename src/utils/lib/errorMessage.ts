/** What people read of a failure, whatever was thrown. */
export function errorMessage(error: unknown): string {
	return error instanceof Error ? error.message : String(error);
}

/** The code that callers branch on ("ENOENT", "UNAVAILABLE"), where the failure carries one. */
export function errorCode(error: unknown): string | undefined {
	const code = error instanceof Object && "code" in error ? error.code : undefined;
	return typeof code === "string" ? code : undefined;
}
