/**
 * Signs by which models tell messages apart. Servers that people run themselves, and the engine on this computer, obey them
 * wherever they stand: a note that has them could end the user's message and begin one of its own.
 */
const MARK =
	/<(?=([|｜][^|｜<>\s]{1,40}[|｜]>|<?\/?SYS>>|\/s>|\/?(?:start_of_turn|end_of_turn|bos|eos|tool_call|tool_response)>))|\[(?=(\/?(?:INST|SYSTEM_PROMPT|AVAILABLE_TOOLS|TOOL_CALLS|TOOL_RESULTS|TOOL_CONTENT)\]))/g;

/** They still can be read, by people and by models. */
export const breakModelMarks = (text: string): string => text.replace(MARK, "$& ");

/** What a model has written from a text that it got broken: the signs of that text are whole again. */
export const mendModelMarks = (written: string, original: string): string =>
	[...original.matchAll(MARK)].reduceRight((text, [sign, ...rest]) => {
		const tail = rest.find(Boolean) ?? "";
		return text.replaceAll(`${sign} ${tail}`, sign + tail);
	}, written);
