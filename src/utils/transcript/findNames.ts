const MOST_SHOWN = 5;

/** Somebody who may have spoken: a guest of the meeting, or a speaker with a name. */
export interface Person {
	name?: string | null;
	email?: string | null;
}
export interface FoundName {
	/** What the speaker is called from then on. */
	name: string;
	shown: string;
	detail?: string;
}

const wordsOf = ({ name, email }: Person) =>
	[name, email].flatMap((word) => (word ? [word.toLowerCase()] : []));
const localPart = (address: string) => address.split("@")[0] || address;

const asFound = ({ name, email }: Person): FoundName =>
	name
		? { name, shown: name, detail: email ?? undefined }
		: { name: localPart(email ?? ""), shown: email ?? "" };

export const findNames = (text: string, people: readonly Person[]): FoundName[] =>
	people
		.filter((person) => wordsOf(person).some((word) => word.includes(text.toLowerCase())))
		.slice(0, MOST_SHOWN)
		.map(asFound);

/** Whoever is called just that. */
export const knownName = (text: string, people: readonly Person[]): FoundName | null =>
	people.filter((person) => wordsOf(person).includes(text.trim().toLowerCase())).map(asFound)[0] ?? null;

/** The name that was typed, unless somebody has it already. Of an address it is what stands before the "@". */
export function newName(text: string, people: readonly Person[]): FoundName | null {
	const typed = text.trim();
	if (!typed || knownName(typed, people)) return null;
	if (!/^.+@.+\..+$/.test(typed)) return { name: typed, shown: typed };
	const address = typed.toLowerCase();
	return { name: localPart(address), shown: localPart(typed), detail: address };
}
