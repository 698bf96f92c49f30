/** A VeskTask that comes with the application. */
export interface VeskTaskPreset {
	/** The preset's identity in every installation; never changed once shipped. Its name and description stand under it. */
	translationKey: string;
	/** The seed generation that brought it. */
	since: number;
	/**
	 * The English name. What identifies a preset is its translationKey, so the wording here can
	 * change without turning it into another preset.
	 */
	name: string;
	/**
	 * One line of English on what comes out of the content. Like the name it goes with the
	 * translationKey, so a new wording here does not by itself change any text that is kept under
	 * that key elsewhere.
	 */
	description: string;
	/**
	 * An icon's name in lower case with hyphens, such as "list-checks". The type is a plain
	 * string, so the compiler does not notice a misspelled one.
	 */
	icon: string;
	/**
	 * The place in the list, counted from 0 without gaps. The test expects 0 to 9 in the order of
	 * the array, so the next preset is appended with 10 and the test's list grows along with it.
	 */
	sortOrder: number;
	/** True for one preset: what notes without a VeskTask of their own brew with. */
	isDefault: boolean;
	/** English in every language. */
	prompt: string;
}

/**
 * Raise it by one when presets are appended, and give those the new number: installations then receive just these,
 * and none that the user deleted.
 */
const VESK_TASK_SEED_GENERATION = 3;
/** Presets and their markers begin with this generation. */
const FIRST_SEED_GENERATION = 2;

/**
 * Builds the key under which a generation's marker is kept: 3 gives "vesk_tasks_builtin_v3".
 * Installations already hold such keys, so the pattern has to stay as it is. With another one,
 * installedSeedGeneration would find no marker and answer 0, as it does for a fresh install.
 */
const seedMarkerFor = (generation: number): string => `vesk_tasks_builtin_v${generation}`;
/**
 * The marker of the newest generation, derived from the constant so that the two can't drift
 * apart: raising the constant to 4 makes this "vesk_tasks_builtin_v4". The lookup below counts a
 * generation only when the value under its marker is exactly "done".
 */
export const VESK_TASK_SEED_MARKER = seedMarkerFor(VESK_TASK_SEED_GENERATION);

/** The newest generation that was seeded, 0 when none was. */
export function installedSeedGeneration(readMeta: (key: string) => string | null): number {
	// Counts down, so that the first finished marker found is also the highest. With the present
	// constants it asks for v3 and then for v2, both ends included, and reads the store twice at
	// most. Counting up would answer 2 for an installation that has both markers, and the presets
	// of generation 3 would look as if they had yet to arrive. Because the start is the constant
	// itself, raising that is enough to have the new marker looked for.
	for (let generation = VESK_TASK_SEED_GENERATION; generation >= FIRST_SEED_GENERATION; generation--) {
		// Nothing but the exact text "done" counts. A missing marker (null) and one that says
		// "started" are both passed over, and the search goes on to the older generation. For v3
		// "started" and v2 "done" the answer is therefore 2, which leaves generation 3
		// outstanding.
		if (readMeta(seedMarkerFor(generation)) === "done") return generation;
	}
	// Zero lies below the `since` of every preset, so comparing the two marks all of them as new.
	// With an answer of 2, the four presets of generation 2 count as known and the six of
	// generation 3 as new; with 3, none is new.
	return 0;
}

/**
 * Puts an id under the common prefix: "tutorial" becomes "notes.veskTasks.builtin.tutorial". The
 * result is the preset's identity, so both the prefix and the ids already in the list are fixed. A
 * changed id would be a different preset, not a renamed one.
 */
const keyOf = (id: string) => `notes.veskTasks.builtin.${id}`;
/**
 * Has a name of its own because it is exported as well as used in the list, where the entry that
 * bears it is the one with isDefault set. To make another preset the default, move the flag and
 * this key together; otherwise the two would point to different presets. The test notices a second
 * default, but not a key that no longer matches the flag.
 */
export const DEFAULT_VESK_TASK_KEY = keyOf("generateNotes");
/** What the single built-in VeskTask of the first releases carried. */
export const LEGACY_BUILTIN_TRANSLATION_KEY = "notes.actions.builtin.generateNotes";

/**
 * New presets go at the end, with the next sortOrder and the raised generation as their `since`;
 * an entry with an old `since` would count as known wherever that generation is already done. A
 * prompt may hold up to 4000 characters, which the test checks. In the template literals, line
 * breaks and any indentation are part of the text, so their lines start at the margin, whereas the
 * first prompt is joined from pieces that each need their closing space. Several prompts name
 * speakers "You" and "Them", which they describe as the transcript's labels; changed labels need
 * changed prompts.
 */
export const VESK_TASK_PRESETS: readonly VeskTaskPreset[] = [
	{
		translationKey: DEFAULT_VESK_TASK_KEY,
		since: 2,
		name: "Generate Notes",
		description: "Clean up, structure, and enhance your notes",
		icon: "list-checks",
		sortOrder: 0,
		isDefault: true,
		prompt:
			"Turn the content into clean, well-structured notes in Markdown. Keep the user's intent and every " +
			"substantive point, and drop filler words, small talk, false starts and repetition. For personal notes, " +
			"improve grammar, wording and structure without changing what is meant. For meeting transcripts, pull out " +
			"the discussion points, decisions, action items and follow-ups. Add no facts, names, figures or dates that " +
			"the content does not contain.",
	},
	{
		translationKey: keyOf("tutorial"),
		since: 2,
		name: "Tutorial",
		description: "Turn a walkthrough into a step-by-step guide",
		icon: "book-open",
		sortOrder: 1,
		isDefault: false,
		prompt: `Turn this walkthrough into a step-by-step guide that someone who was not there can follow from start to finish.

- Open with one sentence that says what the reader will be able to do. Write no title.
- Add a "Prerequisites" section only when prerequisites were stated.
- Write the procedure as a numbered list. Each step is one action in the imperative; split steps that hold several.
- Give commands, paths, code, interface labels and values word for word, as inline code.
- When a reason for a step was given, add it as one short sentence under that step.
- Attach warnings, and advice for when something fails, to the step they belong to.
- Add a "Verification" section at the end only when the source describes how to check the result.
- When the procedure has a gap, write a step there that says what is missing. Do not fill it with a guess.
- Add no steps, values or tools that the source does not contain.`,
	},
	{
		translationKey: keyOf("meetingMinutes"),
		since: 2,
		name: "Meeting Minutes",
		description: "Formal minutes: decisions, owners, and open questions",
		icon: "clipboard-list",
		sortOrder: 2,
		isDefault: false,
		prompt: `Write formal minutes of this meeting: a record of what was settled and what is owed, not a retelling of who said what.

- Open with one sentence that names the purpose of the meeting. Write no title, date line or attendee list.
- "Topics": one level-3 heading for each agenda item, in the order in which the items came up, with the essential points below it. When the talk returned to an item, merge that into its first section.
- "Decisions": one line each, worded as a completed outcome. Leave out whatever stayed unresolved.
- "Action items": Markdown checkboxes. Name the owner as "You" or "Them", the labels of the transcript, or by name only when a speaker says the name aloud. Give a due date only when one was spoken. Leave an item without an owner unowned.
- "Open questions": points left unresolved, and follow-ups that were promised.
- Leave out sections that would be empty.
- Add no facts, figures, owners or dates that the source does not contain.`,
	},
	{
		translationKey: keyOf("requirements"),
		since: 2,
		name: "Requirement Engineering",
		description: "Extract testable requirements, constraints, and open questions",
		icon: "file-text",
		sortOrder: 3,
		isDefault: false,
		prompt: `Turn this content into a requirements specification that a team can build and test against.

- Open with one sentence that names the system and what it is for.
- "Functional requirements": number them FR-1, FR-2 and so on. Each is one testable "shall" statement; split statements that hold several.
- "Non-functional requirements": number them NFR-1, NFR-2 and so on, in the same form. They cover performance, security, accessibility, availability, compliance and operability.
- "Constraints": limits that were given, such as technology, budget, deadlines or rules.
- "Assumptions": what the speakers took for granted.
- "Out of scope": only what was excluded explicitly.
- "Open questions": one for each ambiguity, contradiction or missing detail.
- Keep thresholds with their units. When a requirement needs a threshold and none was given, record that as an open question; never invent one.
- When the content already holds numbered requirements, they keep their numbers, and new ones take the next free number.
- Leave out sections that would be empty. Add no requirements that the source does not contain.`,
	},
	{
		translationKey: keyOf("oneOnOne"),
		since: 3,
		name: "One-on-One",
		description:
			"Private notes from a one-on-one: updates, feedback, agreements, and what to raise next time",
		icon: "users",
		sortOrder: 4,
		isDefault: false,
		prompt: `Write the user's private notes of this one-on-one conversation, and keep the two sides distinct. In the transcript "You" is the user and "Them" is the other person.

- Open with one sentence on the main subject.
- "Their updates": what the other person reported.
- "My updates": what the user reported.
- "Feedback": mark each point as given or received, and record it only as it was said, without softening or interpreting it.
- "Growth and career": leave this section out when it was not discussed.
- "Agreements": Markdown checkboxes owned by "You" or "Them", with a due date only when one was spoken. What was discussed but not agreed does not belong here.
- "Next time": what was put off, left open or is worth raising again.
- Refer to the other person only as "they". Never give them a name, a role or a rating.
- Leave out sections that would be empty. Add nothing that was not said.`,
	},
	{
		translationKey: keyOf("detailedNotes"),
		since: 3,
		name: "Detailed Notes",
		description: "Thorough notes that keep the detail, reasoning, and examples",
		icon: "align-left",
		sortOrder: 5,
		isDefault: false,
		prompt: `Write thorough notes that can stand in for the source. Completeness comes before brevity here: where other instructions ask you to be brief, this one holds.

- Open with two or three sentences on what the content covers and where it arrives.
- Give each topic a level-3 heading, in the order of the source, and write full paragraphs below it.
- Keep the reasoning, the examples, figures with their units, caveats, and the alternatives that were rejected along with the reasons.
- When a point comes up again, extend its earlier section and say what changed.
- Use bullets only for content that is a list by nature.
- Remove only filler words, false starts and word-for-word repetition. When in doubt, keep it.
- Do not summarise or compress, and add nothing that the source does not contain.`,
	},
	{
		translationKey: keyOf("executiveBrief"),
		since: 3,
		name: "Executive Brief",
		description: "Bottom line up front, then the five things a busy reader needs",
		icon: "briefcase",
		sortOrder: 6,
		isDefault: false,
		prompt: `Write a brief for a reader who has one minute. Stay under 200 words in total.

- Begin with the bottom line in two or three sentences. Write no title and no lead-in.
- "Key points": at most five, one line each, the most important first.
- "Decisions": what was settled.
- "Risks": only risks that were stated.
- "Asks": what is wanted from the reader or from others, with who asks as "You" or "Them" when that was stated.
- Leave out sections that would be empty.
- Keep figures with their units. Add no facts, figures, owners or dates that the source does not contain.`,
	},
	{
		translationKey: keyOf("actionItems"),
		since: 3,
		name: "Action Items",
		description: "Just the to-dos, grouped by who owns them",
		icon: "square-check",
		sortOrder: 7,
		isDefault: false,
		prompt: `List the to-dos from this content and nothing else. Write no opening sentence and no title.

- Use up to three sections: "You" for the user's items, "Them" for those of the other participants, and "Unowned" for items that nobody took on.
- Write each item as a Markdown checkbox with one line in the imperative: the action, its object, and a deadline only when one was spoken.
- Merge duplicates, and keep the order in which the items came up within a section.
- When a point was discussed but nobody committed to it, list it as unowned only if someone said that it needs doing.
- Leave out sections that would be empty.
- When there are no action items at all, answer with exactly this sentence and nothing else: No action items were discussed.
- Add no tasks, owners or dates that the source does not contain.`,
	},
	{
		translationKey: keyOf("questionsAnswers"),
		since: 3,
		name: "Q&A",
		description: "Turn an interview or customer call into question-and-answer pairs",
		icon: "message-circle-question",
		sortOrder: 8,
		isDefault: false,
		prompt: `Turn this interview, customer call, office hour or lecture into question-and-answer pairs.

- Open with one sentence that names the subject.
- Give each exchange a level-3 heading with one question that can be understood on its own. Rephrase it for clarity, but never change what was asked.
- Write the substance of the answer below the heading, with its figures, examples and caveats.
- Make one pair of a question that was asked in several ways or answered over several turns.
- When answers contradict each other, keep both and mark which one came later.
- Collect questions that were not answered or were put off in a last section, "Unanswered questions". Leave it out when there are none.
- Attribute nothing to named people. Use "You" and "Them" only where it matters who spoke.
- Add nothing that the source does not contain.`,
	},
	{
		translationKey: keyOf("brainstorm"),
		since: 3,
		name: "Brainstorm",
		description: "Group the ideas by theme and keep the ones people liked",
		icon: "lightbulb",
		sortOrder: 9,
		isDefault: false,
		prompt: `Sort the ideas of this brainstorm so that nothing raised is lost.

- Open with one sentence on the problem or the goal.
- Group the ideas under level-3 headings for the themes that the material suggests. When it suggests none, use one "Ideas" heading.
- Write each idea as a bullet of one line. Put upsides, objections and questions that were stated below it as sub-bullets, and add none of your own.
- Merge restatements of the same idea.
- Keep ideas that were dismissed, and mark them as set aside with the reason that was stated.
- "Favourites": only ideas that the speakers leaned toward.
- "Next steps": Markdown checkboxes owned by "You" or "Them".
- Leave out sections that would be empty. Add no ideas that the source does not contain.`,
	},
];
