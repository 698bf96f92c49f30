import "#renderer/ui/field.css";
import { Check, KeyRound, X } from "lucide-react";
import { type FocusEvent, type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { useRefusedSecrets } from "#renderer/settings/secretHandOff.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Input } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { maskApiKey } from "#renderer/ui/maskApiKey.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

interface ApiKeyInputProps {
	/** The stored key; "" when there is none. */
	apiKey: string;
	setApiKey: (key: string) => unknown;
	placeholder?: string;
	/** Above the control; "" shows none. */
	label?: string;
	/** Names the field where the label doesn't say enough. */
	ariaLabel?: string;
	helpText?: string;
	className?: string;
}
/**
 * Without a key it looks like an empty field. What is typed or pasted arrives in the real one, which has the focus by then,
 * and so does a right click.
 */
const isWritten = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean =>
	(key === "Insert" && shiftKey) ||
	(key.length === 1 && key !== " " && !altKey && (!(ctrlKey || metaKey) || key.toLowerCase() === "v"));

/**
 * A secret: none, stored and masked, or being edited. Whoever leaves it has meant what he typed; only Escape and the cross
 * drop it.
 */
export function ApiKeyInput(props: ApiKeyInputProps) {
	const { apiKey, setApiKey, helpText, className } = props;
	const { t } = useTranslation();
	const id = useId();
	const { placeholder = t("apiKeyInput.placeholder"), label = t("apiKeyInput.label") } = props;
	const [typed, setTyped] = useState<string | null>(null);
	const editor = useRef<HTMLSpanElement>(null);
	const opener = useRef<HTMLButtonElement>(null);
	const isEditing = typed !== null;
	const isRefused = useRefusedSecrets((refused) => apiKey !== "" && Object.values(refused).includes(apiKey));
	/** The field still hears that it loses the focus when it is taken away. */
	const isOpen = useRef(false);

	useEffect(() => {
		isOpen.current = isEditing;
		if (isEditing) editor.current?.querySelector("input")?.select();
	}, [isEditing]);

	const close = () => {
		isOpen.current = false;
		setTyped(null);
	};
	const end = () => {
		flushSync(close); // a dialog takes the keyboard from nowhere
		opener.current?.focus();
	};
	const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
		const isStillHere = currentTarget.contains(relatedTarget) || !document.hasFocus(); // to fetch the key elsewhere
		if (!isOpen.current || isStillHere) return;
		const key = (typed ?? "").trim();
		close();
		if (key && key !== apiKey) void store(key);
	};
	const save = () => {
		end();
		void store((typed ?? "").trim());
	};
	const store = async (key: string) => {
		try {
			await setApiKey(key);
		} catch (error) {
			logger.warn("Failed to save API key", { error: errorMessage(error) }, "settings");
		}
	};
	return (
		<div className={classes("field", className)}>
			{label && <label htmlFor={id}>{label}</label>}
			{isEditing ? (
				<span ref={editor} onBlur={leave}>
					<Input
						id={id}
						type="password"
						autoComplete="off"
						spellCheck={false}
						aria-label={props.ariaLabel || label || t("apiKeyInput.label")}
						placeholder={placeholder}
						className="pe-0.5! font-mono"
						value={typed}
						onChange={(event) => setTyped(event.target.value)}
						onKeyDown={(event) => {
							if (event.key === "Enter") save();
							else if (event.key === "Escape") end();
							else return;
							event.preventDefault();
							event.stopPropagation(); // else the dialog around it closes
						}}
						after={
							<span className="flex">
								<BareIconButton
									icon={Check}
									label={t("apiKeyInput.save")}
									className="h-6.5!"
									onClick={save}
								/>
								<BareIconButton
									icon={X}
									label={t("apiKeyInput.cancelEdit")}
									className="h-6.5!"
									onClick={end}
								/>
							</span>
						}
					/>
				</span>
			) : (
				<button
					ref={opener}
					id={id}
					type="button"
					className={classes("input cursor-pointer", !apiKey && "border-dashed")}
					aria-label={t(apiKey ? "apiKeyInput.edit" : "apiKeyInput.add")}
					onClick={() => setTyped(apiKey)}
					onKeyDown={(event) => {
						if (!apiKey && isWritten(event)) setTyped("");
					}}
					onContextMenu={(event) => {
						if (apiKey) return;
						event.preventDefault();
						flushSync(() => setTyped(""));
						const { clientX, clientY, button } = event;
						const place = { clientX, clientY, button, bubbles: true, cancelable: true };
						editor.current?.querySelector("input")?.dispatchEvent(new MouseEvent("contextmenu", place));
					}}
				>
					<Icon of={KeyRound} size="sm" />
					<span aria-hidden="true" className={classes("truncate", apiKey ? "font-mono" : "text-faint")}>
						{apiKey ? maskApiKey(apiKey) : placeholder}
					</span>
					<span aria-hidden="true" className="ms-auto text-sm text-faint">
						{t(apiKey ? "apiKeyInput.editButton" : "apiKeyInput.addButton")}
					</span>
				</button>
			)}
			{isRefused && (
				<span className="error" role="alert">
					{t("apiKeyInput.notStored")}
				</span>
			)}
			{helpText && <span className="hint">{helpText}</span>}
		</div>
	);
}
