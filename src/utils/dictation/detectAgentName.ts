import { editDistance } from "#utils/lib/editDistance.ts";

/** Short names are too near to ordinary words, and with two wrong letters "Corvalen" is "covalent". */
const countAllowedEdits = (length: number): number => (length < 6 ? 0 : 1);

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
