type Range = [first: number, last: number];
/** All signs of a character set with two bytes for each. */
function readSigns(name: string, rows: Range, ...places: Range[]): Set<string> {
	const bytes: number[] = [];
	for (const [first, last] of places)
		for (let row = rows[0]; row <= rows[1]; row++)
			for (let place = first; place <= last; place++) bytes.push(row, place);
	return new Set(new TextDecoder(name).decode(new Uint8Array(bytes)));
}

let scripts: { simplified: Set<string>; traditional: Set<string> } | undefined;
/** Which script of Chinese a sign belongs to; null for all that both have, and others. */
export function chineseScriptOf(sign: string): "simplified" | "traditional" | null {
	// The standard of each script has no signs of the other. The second half of "gbk" is the older one for simplified signs.
	scripts ??= {
		simplified: readSigns("gbk", [0xb0, 0xf7], [0xa1, 0xfe]),
		traditional: readSigns("big5", [0xa4, 0xf9], [0x40, 0x7e], [0xa1, 0xfe]),
	};
	const isSimplified = scripts.simplified.has(sign);
	if (isSimplified === scripts.traditional.has(sign)) return null;
	return isSimplified ? "simplified" : "traditional";
}
