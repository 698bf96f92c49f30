/** Last line of a `switch`: a new case that it forgets does not compile. */
export function assertNever(value: never): never {
	throw new Error(`Unexpected value: ${JSON.stringify(value)}`);
}
