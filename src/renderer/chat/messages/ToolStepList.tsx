/*
 * Sums up the tool calls of an answer in one line with their count, above a list that can be
 * unfolded. Whether it is open follows from the state of the answer until the reader clicks. Each
 * row keeps its own open state and unfolds to the notes of its step or else to the whole result.
 */
import { Check, ChevronDown, ChevronRight, CircleAlert, FileText } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import type { MessageToolCall } from "#types/chat.ts";
import { notesOfStep, queryOfStep } from "./noteResultCards.ts";
import { runningTextKey, toolIcon } from "./toolLooks.ts";

interface ToolStepListProps {
	toolCalls: readonly MessageToolCall[];
	isStreaming: boolean;
	hasContent: boolean;
	onOpenNote: (noteId: number) => void;
}
/** What the agent did for an answer. It folds away by itself when the answer begins. */
export function ToolStepList({ toolCalls, isStreaming, hasContent, onOpenNote }: ToolStepListProps) {
	const { t } = useTranslation();
	// Null until the first click; from then on the reader's choice holds for as long as the list
	// stays mounted.
	const [chosen, setChosen] = useState<boolean | null>(null);
	const isThinking = isStreaming && !hasContent;
	// With ?? a chosen false counts too, so a list closed by hand stays closed while the agent is
	// thinking.
	const isOpen = chosen ?? isThinking;
	// If several run at once, the first in the list gives the label.
	const running = toolCalls.find(({ status }) => status === "executing");
	// A running tool goes before the other labels, even once the answer has words; one without a
	// text of its own gets the general one.
	const label = running
		? t(runningTextKey(running.name) ?? "chat.harness.tools.working")
		: t(isThinking ? "agentMode.input.thinking" : "chat.harness.steps.title");
	return (
		<div className="steps">
			<button
				type="button"
				aria-expanded={isOpen}
				aria-label={t("chat.harness.steps.toggle")}
				onClick={() => setChosen(!isOpen)}
			>
				<Icon of={isOpen ? ChevronDown : ChevronRight} size="sm" />
				<span className={classes((running || isThinking) && "shimmer")}>{label}</span>
				<Badge>{toolCalls.length}</Badge>
			</button>
			{isOpen && (
				<ol>
					{toolCalls.map((call) => (
						<ToolStepRow key={call.id} call={call} onOpenNote={onOpenNote} />
					))}
				</ol>
			)}
		</div>
	);
}

interface ToolStepRowProps {
	call: MessageToolCall;
	onOpenNote: (noteId: number) => void;
}
function ToolStepRow({ call, onOpenNote }: ToolStepRowProps) {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	const { name, status, result } = call;
	const isRunning = status === "executing";
	const hasFailed = status === "error";
	// A finished copy has a fixed sentence and a check, and its result can't be unfolded.
	const isCopied = status === "completed" && name === "copy_to_clipboard";
	const runningKey = runningTextKey(name);
	// The name of the tool is the last resort, for a running one without a text and for a result
	// that is missing or empty.
	const says = () => {
		if (isRunning) return runningKey ? t(runningKey) : name;
		return isCopied ? t("agentMode.tools.copiedToClipboard") : result || name;
	};
	const notes = notesOfStep(call);
	// An empty text shows no quote, which is also how a failed step goes without one.
	const query = hasFailed ? "" : queryOfStep(call);
	// Only notes or a second line are worth unfolding: "Done" is all there in the row, while
	// "a\nb" is joined to "a b" there and keeps its lines below. Notes take precedence over the
	// result.
	const hasMore = !isRunning && !isCopied && (notes.length > 0 || result?.includes("\n"));
	const line = (
		<>
			<Icon of={hasFailed ? CircleAlert : isCopied ? Check : toolIcon(name)} size="sm" />
			<span className={classes("truncate", isRunning && "shimmer")}>{says().replace(/\s*\n\s*/g, " ")}</span>
			{query && <q className="truncate">{query}</q>}
		</>
	);
	return (
		<li className={classes(hasFailed && "error")}>
			{hasMore ? (
				<button type="button" className="step" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
					{line}
					<Icon of={isOpen ? ChevronDown : ChevronRight} size="sm" />
				</button>
			) : (
				<span className="step">{line}</span>
			)}
			{isOpen &&
				(notes.length > 0 ? (
					<ul>
						{notes.map(({ id, title }) => (
							<li key={id}>
								<button type="button" className="step" onClick={() => onOpenNote(id)}>
									<Icon of={FileText} size="sm" />
									<span className="truncate">{title || `#${id}`}</span>
								</button>
							</li>
						))}
					</ul>
				) : (
					<pre className="scroll">{result}</pre>
				))}
		</li>
	);
}
