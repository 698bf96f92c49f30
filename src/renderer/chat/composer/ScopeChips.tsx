/*
 * Shows up to two chips before the question: one for the attached live call and one for a note or
 * workspace that limits the chat. A scope of kind "all" is no limit and gets no chip. Both are
 * drawn by `ScopeChip`, and removing one goes through the parent's callback, which has to change
 * the props for the chip to go.
 */
import "#renderer/ui/chip.css";
import "#renderer/ui/close.css";
import { FileText, Folder, type LucideIcon, Radio, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { ChatScope } from "#types/chat.ts";
import { focusChatInput } from "./focusChatInput.ts";

interface ScopeChipsProps {
	scope: ChatScope;
	onClearScope: () => void;
	/** The live call is attached. */
	withCall: boolean;
	onDetachCall: () => void;
	disabled: boolean;
}
/** What the chat is limited to, and the call that it reads. */
export function ScopeChips({ scope, onClearScope, withCall, onDetachCall, disabled }: ScopeChipsProps) {
	const { t } = useTranslation();
	return (
		<>
			{withCall && (
				<ScopeChip
					icon={Radio}
					label={t("chat.live.composer.chip")}
					title={t("chat.live.panel.attached")}
					removeLabel={t("chat.harness.scope.detachCall")}
					onRemove={onDetachCall}
					disabled={disabled}
				/>
			)}
			{scope.kind !== "all" && (
				<ScopeChip
					icon={scope.kind === "note" ? FileText : Folder}
					label={
						scope.kind === "note"
							? t("chat.harness.scope.note", { title: scope.title })
							: t("chat.harness.scope.workspace", { name: scope.name })
					}
					removeLabel={t("chat.harness.scope.clear")}
					onRemove={onClearScope}
					disabled={disabled}
				/>
			)}
		</>
	);
}

interface ScopeChipProps {
	icon: LucideIcon;
	label: string;
	/**
	 * Further words for the tooltip. "Call" with the title "Attached" gives "Call · Attached";
	 * without a title the label stands alone, which also helps where it is cut off.
	 */
	title?: string;
	removeLabel: string;
	onRemove: () => void;
	disabled: boolean;
}
function ScopeChip({ icon, label, title, removeLabel, onRemove, disabled }: ScopeChipProps) {
	return (
		<span className="chip cursor-default" title={title ? `${label} · ${title}` : label}>
			<Icon of={icon} size="sm" />
			<span className="truncate">{label}</span>
			<button
				type="button"
				className="chip-x"
				aria-label={removeLabel}
				title={removeLabel}
				disabled={disabled}
				onClick={() => {
					// Removes first and then moves the focus to the question; otherwise the
					// keyboard would be left on a button that vanishes.
					onRemove();
					focusChatInput(); // the button goes
				}}
			>
				<Icon of={X} size="sm" />
			</button>
		</span>
	);
}
