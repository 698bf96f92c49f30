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

export const findNames = (text: string, people: readonly Person[]): FoundName[] =>
	people
		.filter((person) => wordsOf(person).some((word) => word.includes(text.toLowerCase())))
		.slice(0, MOST_SHOWN)
		.map(({ name, email }) =>
			name
				? { name, shown: name, detail: email ?? undefined }
				: { name: localPart(email ?? ""), shown: email ?? "" },
		);

/** The name that was typed, unless somebody has it already. Of an address it is what stands before the "@". */
export function newName(text: string, people: readonly Person[]): FoundName | null {
	const typed = text.trim();
	const wanted = typed.toLowerCase();
	if (!typed || people.some((person) => wordsOf(person).includes(wanted))) return null;
	if (!/^.+@.+\..+$/.test(typed)) return { name: typed, shown: typed };
	return { name: localPart(wanted), shown: localPart(typed), detail: wanted };
}
