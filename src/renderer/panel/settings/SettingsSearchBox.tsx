/*
 * Searches the settings as the user types and hands the chosen place to `onNavigate`. The query,
 * the marked index and the open flag are its whole state; the results are worked out anew at each
 * render, so the index only has meaning for the list of that render. Typing sets the mark back to
 * the first result, and the focus opens and closes the list.
 */
import "#renderer/ui/menu.css";
import { Search } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import type { SettingsSearchEntry } from "#config/settingsSearchIndex.ts";
import type { SettingsSectionTarget } from "#config/settingsSections.ts";
import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { SearchField } from "#renderer/ui/Field.tsx";
import { useText } from "#renderer/ui/useText.ts";
import { searchSettings } from "#utils/settings/searchSettings.ts";

/** Finds settings by their words. The focus stays in the field; arrows mark a result, Enter goes there. */
export function SettingsSearchBox({ onNavigate }: { onNavigate: (target: SettingsSectionTarget) => void }) {
	const t = useText();
	const id = useId();
	const box = useRef<HTMLDivElement>(null);
	const [query, setQuery] = useState("");
	const [marked, setMarked] = useState(0);
	const [isOpen, setIsOpen] = useState(false);
	// i18next returns the key itself where a translation is missing, so such keys are turned into
	// "" or their raw names would be searched as words. Results that need an account are dropped
	// where hosted sign-in isn't configured.
	const results = searchSettings(query, (key) => (i18n.exists(key as string) ? t(key) : "")).filter(
		({ needsAccount }) => !needsAccount || isHostedAuthConfigured,
	);
	// An open field with nothing but spaces in it shows no list.
	const isListed = isOpen && query.trim() !== "";
	// The focus never moves to a result, so the browser wouldn't scroll to the marked one by
	// itself.
	useEffect(() => {
		if (isListed)
			box.current?.querySelector(`[data-result-index="${marked}"]`)?.scrollIntoView({ block: "nearest" });
	}, [isListed, marked]);

	const type = (text: string) => {
		setQuery(text);
		setMarked(0);
		setIsOpen(true);
	};
	const choose = ({ section, scrollTarget, modelSubTab }: SettingsSearchEntry) => {
		// Optional parts are left out entirely instead of being passed as undefined.
		onNavigate({ section, ...(scrollTarget && { scrollTarget }), ...(modelSubTab && { modelSubTab }) });
		// This empties the query but also sets the open flag; the blur below clears that again
		// through `onBlur`.
		type("");
		box.current?.querySelector("input")?.blur();
	};
	const press = (event: KeyboardEvent) => {
		// Undefined for all but the two arrows. Keys other than these and Enter go on to the field
		// untouched.
		const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
		if (step === undefined && event.key !== "Enter") return;
		event.preventDefault();
		if (step === undefined) return results[marked] && choose(results[marked]);
		// Wraps at both ends: of 5 results, Up from 0 gives (0 - 1 + 5) % 5 = 4, and Down from 4
		// gives 10 % 5 = 0. Without the added length, Up from 0 would give -1. An empty list is
		// skipped, as a remainder by 0 is NaN.
		if (results.length > 0) setMarked((marked + step + results.length) % results.length);
		setIsOpen(true);
	};
	return (
		<div ref={box} className="search-box">
			<BareIconButton icon={Search} label={t("settingsModal.search.placeholder")} className="compact" />
			<SearchField
				role="combobox"
				aria-expanded={isListed}
				aria-controls={id}
				aria-activedescendant={isListed && results[marked] ? `${id}-${marked}` : undefined}
				placeholder={t("settingsModal.search.placeholder")}
				value={query}
				onChange={type}
				onKeyDown={press}
				onFocus={() => setIsOpen(true)}
				onBlur={() => setIsOpen(false)}
			/>
			{isListed && (
				// A press keeps the focus in the field, or the list would close under it.
				<div className="menu scroll" onMouseDown={(event) => event.preventDefault()}>
					<div role="listbox" id={id} aria-label={t("settingsModal.search.placeholder")}>
						{results.map((result, index) => (
							<div
								key={result.id}
								id={`${id}-${index}`}
								role="option"
								tabIndex={-1}
								aria-selected={index === marked}
								data-result-index={index}
								data-highlighted={index === marked || undefined}
								className="menu-item data-highlighted:bg-primary-soft!"
								onPointerMove={() => setMarked(index)}
								onClick={() => choose(result)}
							>
								<span className="min-w-0">
									{t(result.labelKey)}
									{result.descriptionKey && (
										<span className="line-clamp-2 text-sm text-muted">{t(result.descriptionKey)}</span>
									)}
								</span>
							</div>
						))}
					</div>
					{results.length === 0 && (
						<p className="px-2 py-1.5 text-sm text-muted" role="status">
							{t("settingsModal.search.noResults")}
						</p>
					)}
				</div>
			)}
		</div>
	);
}
