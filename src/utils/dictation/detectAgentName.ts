/** Short names are too near to ordinary words, and with two wrong letters "Corvalen" is "covalent". */
const countAllowedEdits = (length: number): number => (length < 6 ? 0 : 1);

function editDistance(one: string, other: string): number {
	let previous = Array.from({ length: other.length + 1 }, (_, index) => index);
	for (let row = 1; row <= one.length; row++) {
		const current = [row];
		for (let column = 1; column <= other.length; column++) {
			const isSame = one[row - 1] === other[column - 1];
			current[column] = Math.min(
				previous[column]! + 1,
				current[column - 1]! + 1,
				previous[column - 1]! + (isSame ? 0 : 1),
			);
		}
		previous = current;
	}
	return previous[other.length]!;
}

const escapePattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** Whether a dictation addresses the agent, also where its name was heard as two words or a little wrong. */
export function detectAgentName(text: string, agentName: string): boolean {
	const name = agentName.trim();
	if (name.length < 2) return false;
	if (new RegExp(`\\b${escapePattern(name)}\\b`, "i").test(text)) return true;

	const compact = name.toLowerCase().replace(/\s+/g, "");
	const words = text
		.split(/\s+/)
		.map((word) => word.replace(/[.,!?;:'"()]/g, "").toLowerCase())
		.filter(Boolean);
	const pairs = words.slice(1).map((word, index) => `${words[index]}${word}`);
	if (pairs.includes(compact)) return true;

	const allowed = countAllowedEdits(compact.length);
	const isNear = (heard: string) =>
		Math.abs(heard.length - compact.length) <= allowed && editDistance(heard, compact) <= allowed;
	return allowed > 0 && [...words, ...pairs].some(isNear);
}
