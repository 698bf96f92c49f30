/*
 * Draws the form for one task draft. It keeps no text itself: values come from the draft, and what
 * is typed goes back through the manager's `edit`, which leads to the next render. The state of
 * the prompt decides whether the draft can be previewed or saved and how the counter looks. A
 * refusal held by the manager is put into words at the bottom.
 */
import { CircleAlert, Info } from "lucide-react";
import { useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { i18n } from "#renderer/app/i18n.ts";
import { getVeskTaskIcon } from "#renderer/brews/getVeskTaskIcon.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Input } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { Textarea } from "#renderer/ui/Textarea.tsx";
import { ToolButton, Toolbar } from "#renderer/ui/Toolbar.tsx";
import {
	VESK_TASK_DESCRIPTION_MAX_CHARS,
	VESK_TASK_ICONS,
	VESK_TASK_NAME_MAX_CHARS,
	VESK_TASK_PROMPT_MAX_CHARS,
} from "#utils/brews/veskTaskValidation.ts";
import type { VeskTaskManager } from "./useVeskTaskManager.ts";
import { promptState, type VeskTaskDraft } from "./veskTaskDraft.ts";

/**
 * Looked up by the result of promptState, so a new state there needs an entry here. The empty ones
 * leave the counter merely muted.
 */
const COLOURS = { "nearly full": "text-warning", "too long": "text-destructive", empty: "", fits: "" };

interface VeskTaskEditorProps {
	manager: VeskTaskManager;
	draft: VeskTaskDraft;
}
export function VeskTaskEditor({ manager, draft }: VeskTaskEditorProps) {
	const { t } = useTranslation();
	const { edit, busy, isBuiltIn, hasChanged, refusal, isCut, runPreview } = manager;
	// A null id means the draft isn't stored yet. This changes the title and the save button, adds
	// Cancel and puts the focus in the name.
	const isNew = draft.id === null;
	// The prompt field is given no `maxLength`, unlike name and description, so a long pasted text
	// stays whole and is reported as too long.
	const prompt = promptState(draft);
	// Nearly full is only a warning. An empty or too long prompt closes both preview and save;
	// saving also needs a change and a name that isn't blank, while a preview works without them.
	const canRun = prompt === "fits" || prompt === "nearly full";
	const title = t(isNew ? "notes.veskTasks.addAction" : "notes.veskTasks.editAction");
	const nameField = useRef<HTMLInputElement>(null);
	// Depends on `isNew` alone, so the focus moves when a new draft follows a stored one but isn't
	// pulled back to the name while the user types elsewhere.
	useEffect(() => {
		if (isNew) nameField.current?.focus();
	}, [isNew]);
	// Shared by the three text fields, which are locked while saving. The placeholder serves as
	// the accessible name too; the prompt field sets its own `aria-label` after the spread, and
	// placed before it that label would be overwritten.
	const text = (field: "name" | "description" | "prompt", placeholder: string) => ({
		value: draft[field],
		placeholder,
		"aria-label": placeholder,
		disabled: busy.saving,
		// The computed key changes one field at a time: typing in the name sends `{ name:
		// "Minutes" }` and leaves the rest of the draft to `edit`.
		onChange: ({ target }: { target: { value: string } }) => edit({ [field]: target.value }),
	});
	// The save button's label asks for `isNew` first, then `isBuiltIn`: a built-in task offers to
	// be saved as a copy, and any other stored one to be updated.
	return (
		<section className="task-editor scroll" aria-label={title}>
			<header>
				<h2 className="grow truncate">{title}</h2>
				{runPreview && (
					<Button
						size="sm"
						disabled={busy.saving || !canRun}
						isBusy={busy.previewing}
						onClick={() => void runPreview()}
					>
						{t("notes.veskTasks.preview")}
					</Button>
				)}
				{isNew && (
					<Button size="sm" look="quiet" disabled={busy.saving} onClick={manager.discard}>
						{t("notes.veskTasks.cancel")}
					</Button>
				)}
				<Button
					size="sm"
					look="primary"
					disabled={!canRun || !draft.name.trim() || !hasChanged}
					isBusy={busy.saving}
					onClick={() => void manager.save()}
				>
					{t(`notes.veskTasks.${isNew ? "save" : isBuiltIn ? "saveAsCopy" : "update"}`)}
				</Button>
			</header>
			{isBuiltIn && <Banner icon={Info}>{t("notes.veskTasks.builtinEditNotice")}</Banner>}
			<Input
				ref={nameField}
				maxLength={VESK_TASK_NAME_MAX_CHARS}
				{...text("name", t("notes.veskTasks.namePlaceholder"))}
			/>
			<Input
				maxLength={VESK_TASK_DESCRIPTION_MAX_CHARS}
				{...text("description", t("notes.veskTasks.descriptionPlaceholder"))}
			/>
			<div>
				<b>{t("notes.veskTasks.iconLabel")}</b>
				<Toolbar label={t("notes.veskTasks.iconLabel")} className="icons">
					{VESK_TASK_ICONS.map((icon) => (
						<ToolButton
							key={icon}
							icon={getVeskTaskIcon(icon)}
							label={t(`notes.veskTasks.icons.${icon}`)}
							aria-pressed={icon === draft.icon}
							disabled={busy.saving}
							onClick={() => edit({ icon })}
						/>
					))}
				</Toolbar>
			</div>
			<div className="prompt">
				<div className="cluster">
					<b className="grow">{t("notes.veskTasks.promptLabel")}</b>
					<span className={classes("num small muted", COLOURS[prompt])}>
						{draft.prompt.length} / {VESK_TASK_PROMPT_MAX_CHARS}
					</span>
				</div>
				<Textarea
					className="scroll"
					spellCheck={false}
					aria-invalid={prompt === "too long" || undefined}
					{...text("prompt", t("notes.veskTasks.promptPlaceholder"))}
					aria-label={t("notes.veskTasks.promptLabel")}
				/>
			</div>
			{isCut && <p className="muted small">{t("notes.veskTasks.previewTruncated")}</p>}
			{refusal && (
				<p className="field-error" role="alert">
					<Icon of={CircleAlert} size="sm" />
					{refusalText(refusal)}
				</p>
			)}
		</section>
	);
}

/** Codes may come from the store, too. */
function refusalText({ code, params, advice }: NonNullable<VeskTaskManager["refusal"]>): string {
	// Advice is already a full text and says more than the code, so it goes first.
	if (advice) return advice;
	// Widened because the key is put together at run time and can't be checked against the known
	// translation keys.
	const texts = i18n as { exists(key: string): boolean; t(key: string, values?: object): string };
	const key = `notes.veskTasks.errors.${code}`;
	// `noModel` becomes `notes.veskTasks.errors.noModel`. A code without a text gets the general
	// message, so the user doesn't see a bare key.
	return texts.exists(key) ? texts.t(key, params) : i18n.t("notes.veskTasks.errors.actionFailed");
}
