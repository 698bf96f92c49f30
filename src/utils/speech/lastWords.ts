const SHOWN = 200;

/** Why a program gave up: it tells of its whole start, and the reason stands in its last lines. */
export function lastWords(output: string): string {
	const lines = (
		output
			.trim()
			.split(/\n\s*\n/)
			.at(-1) ?? ""
	).split("\n");
	const shown = [lines.pop()?.slice(0, SHOWN) ?? ""];
	while (lines.length > 0 && [lines.at(-1), ...shown].join("\n").length <= SHOWN) shown.unshift(lines.pop()!);
	return shown.join("\n");
}
