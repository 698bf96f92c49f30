/*
 * Asks for a name, creates a workspace with it and hands the new id to the caller. The button and
 * the Enter key take the same path, which closes the dialog before the caller goes on.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { useWorkspaceManagement } from "./useWorkspaceManagement.ts";

interface NewWorkspaceDialogProps {
	onClose: () => void;
	/** What is done there then. */
	onCreate: (workspaceId: number) => void;
}
/** For a note that has no place yet. */
export function NewWorkspaceDialog({ onClose, onCreate }: NewWorkspaceDialogProps) {
	const { t } = useTranslation();
	const { createWorkspace } = useWorkspaceManagement();
	const [name, setName] = useState("");
	const create = () =>
		inBackground(logger, "Creating a workspace", async () => {
			const created = await createWorkspace(name);
			// Without a created workspace the dialog stays open and keeps the typed name for
			// another try.
			if (!created) return;
			onClose();
			onCreate(created.id);
		});
	return (
		<Dialog
			isOpen
			onClose={onClose}
			title={t("notes.upload.newWorkspace")}
			footer={
				<>
					<Button onClick={onClose}>{t("notes.upload.cancel")}</Button>
					<Button look="primary" disabled={!name.trim()} onClick={create}>
						{t("notes.upload.create")}
					</Button>
				</>
			}
		>
			<Field label={t("notes.upload.workspaceName")}>
				{(control) => (
					<Input
						{...control}
						value={name}
						onChange={(event) => setName(event.target.value)}
						onKeyDown={(event) => {
							// Enter may also just confirm a word in an input method, which must
							// not create anything. The name is checked again because the key
							// doesn't pass through the disabled button.
							if (event.key === "Enter" && !event.nativeEvent.isComposing && name.trim()) create();
						}}
					/>
				)}
			</Field>
		</Dialog>
	);
}
