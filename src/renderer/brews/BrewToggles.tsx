/*
 * Two chips that change a note's own summary settings through the bridge. The first flips between
 * 1 and 0, the second goes round three states: inherited, on, off. Nothing is kept here, so a
 * press becomes visible once the parent passes the changed note.
 */
import { Coffee, Layers } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Chip } from "#renderer/ui/Chip.tsx";
import type { Flag, NoteItem, NoteUpdates } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Whether the note is summarized by itself, and whether its summaries read the earlier ones. */
export function BrewToggles({ note, isDisabled }: { note: NoteItem; isDisabled: boolean }) {
	const { t } = useTranslation();
	const isOnForAll = useSettingsStore((state) => state.brewContextIncludePriorBrews);
	const write = (updates: NoteUpdates) =>
		inBackground(logger, "Changing a note's summaries", bridge.updateNote(note.id, updates));
	// The flag is a number, and anything but 1 counts as off.
	const isAuto = note.auto_generate_brews === 1;
	const autoHint = t(isAuto ? "notes.brews.autoGenerateOn" : "notes.brews.autoGenerateOff");

	const mode = note.brew_context_mode;
	// Null in the note means that the setting for all notes holds. The hint and the pressed look
	// then follow that setting, and a press gives the note a value of its own.
	const inherited = {
		state: "default",
		hint: isOnForAll ? "defaultOnHint" : "defaultOffHint",
		next: 1,
	} as const;
	// From on the next press leads to off, and from off back to null, so the whole round is null,
	// 1, 0, null.
	const own = {
		1: { state: "on", hint: "onHint", next: 0 },
		0: { state: "off", hint: "offHint", next: null },
	} as const;
	// Null has to be sorted out first, since only 1 and 0 are keys of own.
	const { state, hint, next }: { state: "default" | "on" | "off"; hint: string; next: Flag | null } =
		mode === null ? inherited : own[mode];
	// The cast is for the typed translation keys alone. At run time hint is one of defaultOnHint,
	// defaultOffHint, onHint and offHint, and each needs its translation.
	const contextHint = t(`notes.brews.context.${hint as "onHint"}`);
	return (
		<>
			<Chip
				hasDot
				isPressed={isAuto}
				icon={Coffee}
				title={autoHint}
				disabled={isDisabled}
				onClick={() => write({ auto_generate_brews: isAuto ? 0 : 1 })}
			>
				<span className="truncate">{t("notes.brews.autoGenerate")}</span>
			</Chip>
			<Chip
				isInherited={mode === null}
				isPressed={mode === null ? isOnForAll : mode === 1}
				icon={Layers}
				title={contextHint}
				disabled={isDisabled}
				onClick={() => write({ brew_context_mode: next })}
			>
				<span className="truncate">
					{t("notes.brews.context.label")}{" "}
					<b className="ms-0.5 text-xs font-semibold">{t(`notes.brews.context.${state}`)}</b>
				</span>
			</Chip>
		</>
	);
}
