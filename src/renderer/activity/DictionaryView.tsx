/*
 * Lets the user add, remove and clear the words of the custom dictionary, which lives in the
 * settings store. An empty list shows an introduction with example words, any other list shows the
 * words as chips, and both contain the same input field. Typed text is local to that field and
 * reaches the store through `add`, whose answer decides whether the field is emptied. The agent's
 * name, if it is in the list, gets a locked chip without a remove button and survives clearing.
 */
import "#renderer/ui/close.css";
import { BookA, ChevronRight, LockKeyhole, Plus, X } from "lucide-react";
import { type MouseEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { getAgentName } from "#renderer/dictation/agentName.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Input } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { takeKeptKeys } from "#renderer/ui/keptKeys.ts";
import { Badge, KeyCaps } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { View } from "#renderer/ui/View.tsx";
import { addWords } from "#utils/activity/addWords.ts";

/**
 * Only for display on the empty screen: these chips have no button, and showing them adds nothing
 * to the dictionary.
 */
const EXAMPLES = ["Corvalen", "Dr. Smith", "gRPC"];

/** The words that recognition and clean-up are told to expect. The agent's name belongs to the settings. */
export default function DictionaryView() {
	const { t } = useTranslation();
	const words = useSettingsStore((settings) => settings.customDictionary);
	const setWords = useSettingsStore((settings) => settings.setCustomDictionary);
	// Owned here rather than in the field, because removing a word may have to send the focus back
	// there.
	const field = useRef<HTMLInputElement>(null);
	const dialogs = useDialogs();
	const agentName = getAgentName();

	const add = (typed: string): boolean => {
		// Only the length is compared: if the list hasn't grown, nothing was new, the store isn't
		// written and the field keeps its text. Three words that are still three after adding give
		// false.
		const next = addWords(words, typed);
		if (next.length === words.length) return false;
		setWords(next);
		return true;
	};
	// `detail` is the click count, which is 0 when the button was pressed with the keyboard.
	// Keyboard users then land on a neighbouring remove button and can go on removing, while a
	// mouse click leads back to the field.
	const remove = (word: string, { currentTarget, detail }: MouseEvent) => {
		const chip = currentTarget.closest("li");
		// The next chip is tried first, then the previous one. The agent's chip has no button, so
		// it is passed over like a missing sibling, and if both fail the field gets the focus.
		const neighbour = [chip?.nextElementSibling, chip?.previousElementSibling]
			.map((other) => other?.querySelector("button"))
			.find(Boolean);
		// The button vanishes. Whoever has clicked it types the next word, whose blank would press the neighbour.
		((detail === 0 && neighbour) || field.current)?.focus();
		// Comes after the focus has moved, so the focus isn't lost along with the removed button.
		setWords(words.filter((other) => other !== word));
	};
	const askToClear = () =>
		dialogs.showConfirmDialog({
			title: t("dictionary.clearTitle"),
			description: t("dictionary.clearDescription"),
			variant: "destructive",
			// Leaves the agent's name if it was listed. Otherwise the list becomes empty and the
			// introduction returns.
			onConfirm: () => setWords(words.filter((word) => word === agentName)),
		});

	// The two layouts hold this element at different places in the tree, so React mounts a fresh
	// field, with blank text, whenever the list changes between empty and filled.
	const input = <WordField ref={field} onAdd={add} />;
	if (words.length === 0) return <FirstWords>{input}</FirstWords>;
	return (
		<View
			title={
				<span className="cluster">
					{t("dictionary.title")}
					<Badge>{words.length}</Badge>
				</span>
			}
			end={
				<Button size="sm" look="quiet" className="-me-2.5" onClick={askToClear}>
					{t("dictionary.clearAll")}
				</Button>
			}
		>
			{input}
			<ul className="mt-5 mb-4 flex flex-wrap gap-x-2 gap-y-2.5">
				{words.map((word) =>
					word === agentName ? (
						<Word
							key={word}
							title={t("dictionary.autoManaged")}
							className="border-primary/35 bg-primary-soft font-semibold text-primary"
						>
							<Icon of={LockKeyhole} size="sm" />
							{word}
						</Word>
					) : (
						<Word key={word} className="border-border-strong bg-raised hover:border-control">
							{word}
							<button
								type="button"
								className="corner-close absolute! -top-2 -right-1.5 opacity-0 group-hover:opacity-100 before:absolute before:-inset-1 focus-visible:opacity-100"
								aria-label={t("dictionary.removeWord", { word })}
								onClick={(event) => remove(word, event)}
							>
								<Icon of={X} size="sm" />
							</button>
						</Word>
					),
				)}
			</ul>
			<p className="muted small max-w-156">{t("dictionary.inputHint")}</p>
			<ConfirmDialog {...dialogs.confirmDialog} onClose={dialogs.hideConfirmDialog} />
		</View>
	);
}

interface WordProps {
	title?: string;
	className: string;
	children: ReactNode;
}
/**
 * `className` is taken out of the rest so that it is joined to the shared classes instead of
 * replacing them. The title and children pass through to the list item.
 */
const Word = ({ className, ...rest }: WordProps) => (
	<li
		{...rest}
		className={classes(
			"group relative inline-flex min-h-7 max-w-full items-center gap-1.5 rounded-[0.875rem] border px-3 py-1 wrap-anywhere",
			className,
		)}
	/>
);

interface WordFieldProps {
	ref: RefObject<HTMLInputElement | null>;
	/** Answers whether anything was new. */
	onAdd: (typed: string) => boolean;
}
/**
 * On focus, keys that were kept earlier are appended to the text, with line breaks turned into
 * separators: "a", a break and "b" become "a, b". Enter adds the words unless an input method is
 * still composing, since that Enter only confirms the composed characters.
 */
function WordField({ ref, onAdd }: WordFieldProps) {
	const { t } = useTranslation();
	// Kept here so that typing doesn't render the whole list of words again.
	const [typed, setTyped] = useState("");
	useEffect(() => ref.current?.focus(), [ref]); // also after the first word, with which the layout changes
	const add = () => {
		// Text that brought nothing new stays in the field, where it can be corrected.
		if (onAdd(typed)) setTyped("");
	};
	return (
		<Input
			ref={ref}
			className="w-full max-w-128"
			placeholder={t("dictionary.addPlaceholder")}
			aria-label={t("dictionary.addPlaceholder")}
			value={typed}
			onFocus={() => setTyped(typed + takeKeptKeys().replaceAll("\n", ", "))}
			onChange={(event) => setTyped(event.target.value)}
			onKeyDown={({ key, nativeEvent }) => key === "Enter" && !nativeEvent.isComposing && add()}
			after={
				typed.trim() ? (
					<BareIconButton
						icon={Plus}
						label={t("dictionary.addWord")}
						title={t("dictionary.addWord")}
						className="-me-1.5 size-6!"
						onClick={add}
					/>
				) : (
					<span aria-hidden="true">
						<KeyCaps keys={["⏎"]} />
					</span>
				)
			}
		/>
	);
}

/**
 * `children` is the input field, placed between the introduction and the examples so that the
 * first word can be added right here.
 */
function FirstWords({ children }: { children: ReactNode }) {
	const { t } = useTranslation();
	const [isExplained, setIsExplained] = useState(false);
	return (
		<main className="sheet scroll grid">
			<div className="m-auto grid max-w-md justify-items-center gap-5 p-8 text-center">
				<EmptyState
					icon={BookA}
					title={t("dictionary.title")}
					description={t("dictionary.description")}
					className="p-0!"
				/>
				{children}
				<ul className="-mt-1 flex flex-wrap justify-center gap-2">
					{EXAMPLES.map((word) => (
						<Word key={word} className="border-border-strong border-dashed text-muted">
							{word}
						</Word>
					))}
				</ul>
				<div className="grid justify-items-center gap-2">
					<Button
						size="sm"
						look="quiet"
						aria-expanded={isExplained}
						onClick={() => setIsExplained(!isExplained)}
					>
						<Icon
							of={ChevronRight}
							size="sm"
							className={classes("transition-[rotate]", isExplained && "rotate-90")}
						/>
						{t("dictionary.howItWorks")}
					</Button>
					{isExplained && <p className="muted small">{t("dictionary.howItWorksDetail")}</p>}
				</div>
			</div>
		</main>
	);
}
