import { joinSentences } from "#utils/lib/joinSentences.ts";
import type { ReadinessWords } from "#utils/speech/speechReadiness.ts";

/** Below the name of a model that is chosen, but can't be used yet. */
export const WaitingLine = ({ waiting }: { waiting: ReadinessWords | null }) =>
	waiting && (
		<p className="text-sm break-words text-warning">{joinSentences(waiting.title, waiting.description)}</p>
	);
