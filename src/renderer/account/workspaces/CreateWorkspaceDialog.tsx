/*
 * Asks for a name and creates a workspace with it, which then becomes the active one.
 * WorkspaceDialog calls create on submit, closes when it resolves and shows the notice when it
 * rejects.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { WorkspaceDialog } from "./WorkspaceDialog.tsx";
import { useWorkspaceStore } from "./workspaceStore.ts";

/**
 * Limits what can be typed, counted before the spaces around the name are trimmed.
 */
const MAX_NAME = 80;
const text = "workspaces.create";

interface CreateWorkspaceProps {
	open: boolean;
	onOpenChange: (isOpen: boolean) => void;
	onCreated?: (workspaceId: string) => void;
}
export function CreateWorkspaceDialog({ onCreated, ...frame }: CreateWorkspaceProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { createWorkspace, setActiveWorkspaceId } = useWorkspaceStore();
	const [name, setName] = useState("");
	const create = async () => {
		// When this rejects, nothing below runs: the active workspace stays as it was and the
		// typed name is kept for another try.
		const workspace = await createWorkspace(name.trim());
		setActiveWorkspaceId(workspace.id);
		onCreated?.(workspace.id);
		// Closing only passes open as false to the frame, and this state outlives it, so the name
		// is cleared by hand.
		setName("");
		toast({
			title: t("workspaces.created.title"),
			description: t("workspaces.created.description", { name: workspace.name }),
			variant: "success",
		});
	};
	return (
		<WorkspaceDialog
			{...frame}
			title={t(`${text}.title`)}
			description={t(`${text}.description`)}
			submit={{
				label: t(`${text}.submit`),
				busyLabel: t(`${text}.submitting`),
				errorTitle: t(`${text}.errorTitle`),
				isDisabled: !name.trim(),
			}}
			onSubmit={create}
		>
			<Field label={t(`${text}.nameLabel`)}>
				{(control) => (
					<Input
						{...control}
						data-first-focus
						maxLength={MAX_NAME}
						placeholder={t(`${text}.namePlaceholder`)}
						value={name}
						onChange={(event) => setName(event.target.value)}
					/>
				)}
			</Field>
		</WorkspaceDialog>
	);
}
