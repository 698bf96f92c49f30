import type { Failure } from "#types/result.ts";
import { errorCode, errorMessage } from "./errorMessage.ts";

/** Turns a rejection into an answer, so that a caller has one kind of failure to look at. */
export async function settle<T>(request: Promise<T>): Promise<T | Failure> {
	try {
		return await request;
	} catch (error) {
		const code = errorCode(error);
		return { success: false, error: errorMessage(error), ...(code !== undefined && { code }) };
	}
}
