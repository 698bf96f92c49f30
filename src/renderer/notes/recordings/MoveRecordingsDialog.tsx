import { useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { summarizeAnew } from "#renderer/brews/summarize.ts";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { type Moved, moveNotice } from "./moveNotice.ts";

interface MoveRecordingsDialogProps {
	noteId: number;
	/** What to move, the newest first; none while it is closed. */
	ids: readonly number[];
	/** All have had their turn, whatever became of them. */
	onTried: () => void;
	onClose: () => void;
}
export function MoveRecordingsDialog({ noteId, ids, onTried, onClose }: MoveRecordingsDialogProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const [isMoving, setIsMoving] = useState(false);
	const count = ids.length;
	const isOne = count === 1;
	const text = (name: "title" | "description" | "moving") =>
		t(`notes.recordings.moveDialog.${isOne ? name : (`${name}Many` as const)}`, { count });
	const move = async (targetId: number | null) => {
		if (targetId === null || isMoving) return;
		if (targetId === noteId) return onClose();
		setIsMoving(true);
		const moved: Moved[] = [];
		// One after the other, the oldest first: each brings its words to the end of the same transcript.
		for (const id of ids.toReversed()) {
			const failed = { success: false, error: "" } as const;
			moved.push(await bridge.moveTranscriptionToNote(id, targetId).catch(() => failed));
		}
		setIsMoving(false);
		toast(moveNotice(moved));
		onTried();
		if (!moved.some(({ success }) => success)) return;
		inBackground(logger, "A summary without moved recordings", summarizeAnew(noteId));
		onClose();
	};
	return (
		<Dialog
			isOpen={count > 0}
			onClose={() => !isMoving && onClose()}
			title={text("title")}
			description={text("description")}
		>
			{isMoving ? (
				<p className="cluster min-h-24 justify-center gap-2" role="status">
					<Spinner />
					{text("moving")}
				</p>
			) : (
				<DictationNotePicker exceptNoteId={noteId} onSelectNote={(targetId) => void move(targetId)} />
			)}
		</Dialog>
	);
}
