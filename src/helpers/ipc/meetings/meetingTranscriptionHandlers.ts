/*
 * Hands requests about a running transcription to one MeetingTranscription object and returns what
 * it answers. Nothing is caught or remembered here, so failures and the order of calls are up to
 * that object. Only the start is told which page asked.
 */
import type { meetings } from "#bridge/contract/meetings.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { MeetingTranscription } from "#helpers/meetings/streaming/meetingTranscription.ts";

/** Conversations that are transcribed while they run. */
export const meetingTranscriptionHandlers = ({
	meetingTranscription,
}: {
	meetingTranscription: MeetingTranscription;
}) =>
	({
		meetingTranscriptionPrepare: (options) => meetingTranscription.prepare(options),
		meetingTranscriptionStart: fromPage((page, options) => meetingTranscription.start(page, options)),
		meetingTranscriptionSend: (buffer, source) => meetingTranscription.send(buffer, source),
		meetingTranscriptionStop: () => meetingTranscription.stop(),
		meetingTranscriptionCancel: () => meetingTranscription.cancel(),
	}) satisfies Partial<HandlersOf<typeof meetings>>;
