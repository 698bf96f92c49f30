/*
 * Lists dictated words as the bridge reports them, under a line with the current status. Interim
 * and final texts take the same path: each one that is not blank joins `entries` and ends the
 * rest. An interim last entry shows as transcribing, a final one as cleaning up, until a timer
 * brings the rest back. The entries live in component state and go when the tab is left.
 */
import { Check, Copy, Mic } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Badge, Spinner } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { useFollowedEnd } from "#renderer/ui/useFollowedEnd.ts";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { settle } from "#utils/lib/settle.ts";

interface Entry {
	text: string;
	isFinal: boolean;
}
const REST_MS = 4000;
const COPIED_MS = 1400;

/** The words of a dictation as they come, for as long as the tab is open. */
export function LiveStreamTab() {
	const { t } = useTranslation();
	const [entries, setEntries] = useState<readonly Entry[]>([]);
	const [isResting, setIsResting] = useState(true);
	const [copied, setCopied] = useMomentary<number | null>(null, COPIED_MS);
	const end = useFollowedEnd(entries, null);

	useEffect(() => {
		const hear = (text: string, isFinal: boolean) => {
			// Blank text adds no entry, so it neither wakes the status nor stops a running timer.
			if (!text.trim()) return;
			// Uses the updater form, because the effect runs once and its closure knows only the
			// first, empty list.
			setEntries((before) => [...before, { text: text.trim(), isFinal }]);
			setIsResting(false);
		};
		// The three subscriptions are joined into one stop function, which React calls at
		// unmounting.
		return joinStops([
			bridge.onPreviewText((text) => hear(text, false)),
			bridge.onPreviewAppend((text) => hear(text, false)),
			bridge.onPreviewResult(({ text }) => hear(text, true)),
		]);
	}, []);
	useEffect(() => {
		// After interim words no timer is set, so the status does not rest in the middle of a
		// dictation.
		if (!entries.at(-1)?.isFinal) return;
		const timer = setTimeout(() => setIsResting(true), REST_MS);
		// Also runs when the next entry arrives: a result at 0 ms would rest at 4000, but words at
		// 1000 cancel that.
		return () => clearTimeout(timer);
	}, [entries]);

	const copy = async (text: string, index: number) => {
		// The tick appears only after a successful write, and is tied to the index so that just
		// this entry shows it.
		if ((await settle(bridge.writeClipboard(text))).success) setCopied(index);
	};
	return (
		<>
			<p role="status" className="mb-4">
				{isResting ? (
					<Badge tone="outline">{t("controlPanel.liveStream.idle")}</Badge>
				) : entries.at(-1)?.isFinal ? (
					<Badge>{t("controlPanel.liveStream.cleanup")}</Badge>
				) : (
					<Badge tone="primary">
						<Spinner className="size-2.5!" />
						{t("controlPanel.liveStream.transcribing")}
					</Badge>
				)}
			</p>
			{entries.length === 0 ? (
				<EmptyState icon={Mic} title={t("controlPanel.liveStream.empty")} />
			) : (
				<div
					{...end}
					className="scroll grid max-h-[60vh] gap-0.5 rounded-lg border border-border-strong bg-raised p-2"
				>
					{entries.map(({ text, isFinal }, index) => (
						<p
							// biome-ignore lint/suspicious/noArrayIndexKey: entries only ever join at the end
							key={index}
							className={classes(
								"relative rounded-sm py-1.5 ps-2.5 pe-10 font-page text-[0.9375rem]/6 whitespace-pre-line select-text",
								isFinal ? "bg-primary-soft" : "muted",
							)}
						>
							{text}
							{isFinal && (
								<BareIconButton
									icon={copied === index ? Check : Copy}
									label={t(copied === index ? "common.copied" : "common.copy")}
									className="absolute top-1 right-1"
									onClick={() => void copy(text, index)}
								/>
							)}
						</p>
					))}
				</div>
			)}
		</>
	);
}
