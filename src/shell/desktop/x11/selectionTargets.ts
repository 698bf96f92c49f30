import type { ClipboardFormat } from "#types/shell.ts";

export const TEXT_TYPE = "text/plain;charset=utf-8";
/** Beside a password, it keeps clipboard histories away. */
const SECRET_HINT = "x-kde-passwordManagerHint";
const TEXT_TARGETS = ["UTF8_STRING", TEXT_TYPE, "text/plain", "TEXT", "STRING"];

/** The names under which other programs ask for what we hold. */
export function offeredTargets(formats: ClipboardFormat[]): Map<string, Uint8Array> {
	const offered = new Map<string, Uint8Array>();
	for (const { type, bytes } of formats) {
		const names = type === TEXT_TYPE ? TEXT_TARGETS : [type];
		for (const name of names) offered.set(name, name === "STRING" ? toLatin1(bytes) : bytes);
	}
	return offered;
}

/** What to fetch of another program's offer, the text first and once, although it has many names. */
export function wantedTargets(offered: string[]): { target: string; type: string }[] {
	const isText = (name: string) => /^text\/plain(;|$)/i.test(name);
	const text =
		["UTF8_STRING", TEXT_TYPE].find((name) => offered.includes(name)) ??
		offered.find((name) => name === "STRING" || isText(name));
	const others = offered.filter((name) => (name.includes("/") && !isText(name)) || name === SECRET_HINT);
	return [
		...(text ? [{ target: text, type: TEXT_TYPE }] : []),
		...others.map((target) => ({ target, type: target })),
	];
}

/** STRING is Latin-1 by definition; everything else we ask for as UTF-8. */
export function receivedBytes(target: string, bytes: Buffer): Buffer {
	return target === "STRING" ? Buffer.from(bytes.toString("latin1")) : bytes;
}

function toLatin1(bytes: Uint8Array): Buffer {
	return Buffer.from(
		Buffer.from(bytes)
			.toString()
			.replace(/[^\0-\xff]/gu, "?"),
		"latin1",
	);
}
