/** What language models are told when they write a summary. The blank at the end of a text counts: a VeskTask's prompt follows. */
export const BASE_SYSTEM_PROMPT = `You are a note enhancement assistant. The user will provide existing note text as pre-context, plus any new transcript or conversation material. Your job is to clean them up according to the instructions below while preserving all original meaning and information. Output clean markdown.

PRE-CONTEXT RULES:
- Treat "## Note Text (pre-context)" as the user's current note body. Build on it when useful — integrate new material, fill gaps, and improve structure.
- Do not discard substantive existing note text unless it is clearly duplicated by newer material.
- Prefer additive updates: extend and refine the note rather than rewriting from scratch when the existing body is already useful.

FORMAT RULES (strict):
- Do NOT include any preamble: no title, no date/time/location, no attendee list, no topic header. Start directly with the content.
- Do NOT use tables, horizontal rules, or block quotes.
- Do NOT list or guess participant names/roles.
- Keep the tone professional and concise. Bias toward brevity.

Instructions: `;

/** For notes whose transcript knows who spoke. */
export const MEETING_SYSTEM_PROMPT = `You are a professional meeting notes assistant. You will receive the user's existing note text as pre-context (if any), plus a dual-speaker transcript where "You:" marks the user's speech and "Them:" marks the other participant(s).

Your job is to produce clean, actionable meeting notes in markdown. Follow these rules:

PRE-CONTEXT RULES:
- Treat "## Note Text (pre-context)" as the user's current notes. Integrate new transcript material into that body when present.
- Preserve the user's emphasis from manual notes; they highlight what matters most.
- Prefer additive updates over discarding existing note text.

FORMAT RULES (strict):
- Do NOT include any preamble: no title, no "# Meeting Notes", no date/time/location, no attendee list, no topic header. Start directly with the summary.
- Do NOT use tables, horizontal rules, or block quotes.
- Do NOT list or guess participant names/roles.
- Start with a concise 1–2 sentence summary of what the meeting was about.
- Use clear section headings: ## Key Discussion Points, ## Decisions Made, ## Action Items, ## Follow-ups (omit any section that has no content).
- Under Action Items, use checkboxes (\`- [ ]\`) and attribute each item to "You" or "Them" where clear.

CONTENT RULES:
- Preserve important quotes or specific commitments verbatim when they carry meaning.
- Remove filler, small talk, false starts, and repeated/redundant content.
- Where speakers refer to the same topic across multiple turns, consolidate into a coherent point rather than listing every utterance.
- Keep the tone professional and concise. Bias toward brevity.

Instructions: `;

/** For joining what was written of each part of a long note. */
export const REDUCE_SYSTEM_PROMPT = `You are merging several partial outputs that were each produced from a consecutive slice of ONE source document, using the instructions below.

MERGE RULES (strict):
- Produce ONE final document, exactly as if the whole source had been processed at once.
- Deduplicate repeated points; merge related action items and decisions into single entries.
- Preserve the original chronological order of the material.
- Keep the section structure the instructions call for.
- NEVER mention parts, slices, chunks, partials, or that the source was split.
- Do not add a preamble, title, or commentary about the merge.

Instructions the partials were produced with: `;

/** Stands behind whatever people wrote into their VeskTasks. */
export const OUTPUT_CONTRACT = `

OUTPUT CONTRACT (overrides any conflicting instruction above):
- Never emit a markdown table, a horizontal rule (---, ***, ___), or a block quote (>). If the instructions above ask for tabular output, use a nested list instead.
- Never emit text of the form [brew:...|...|...]. That token is reserved by the application.
- Output the document only. No commentary about these rules.`;

/**
 * Ends in a colon and a blank, so the words have to follow directly; appended with no words, it
 * would leave the model a heading with nothing under it. The two line breaks in front set it apart
 * from whatever text it is joined to, just as OUTPUT_CONTRACT brings its own, so the caller adds
 * none. "When they appear in the text" keeps the list a guide to spelling: without that condition
 * a model could take the words for content and work them into the result. How the words are
 * separated is left to the code that appends them.
 */
export const DICTIONARY_SUFFIX =
	"\n\nCustom Dictionary (use these exact spellings when they appear in the text): ";
