/*
 * Connects the health dashboard to the panel's navigation. The back button and the link to all
 * notes both show the personal notes, while choosing a recent note opens that note.
 */
import { ArrowLeft } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { openNote } from "#renderer/notes/noteRequests.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { panel } from "#renderer/windows/panelStore.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { HealthDashboard } from "./HealthDashboard.tsx";

const showNotes = () => panel.show("personal-notes");
const open = (noteId: number) =>
	inBackground(logger, "Opening a recent note", async () => {
		// The dashboard passes only an id, but opening also takes the folder, so the note is
		// fetched first. A missing note or one without a folder gives null.
		const note = await bridge.getNote(noteId);
		await openNote(noteId, note?.folder_id ?? null);
	});

/** The dashboard in the control panel, with the way back to the notes. */
export default function HealthView() {
	const { t } = useTranslation();
	return (
		<HealthDashboard
			back={
				<Button size="sm" look="quiet" icon={ArrowLeft} className="-ms-2.5 mb-2" onClick={showNotes}>
					{t("sidebar.notes")}
				</Button>
			}
			onNoteSelect={open}
			onViewAllNotes={showNotes}
		/>
	);
}
