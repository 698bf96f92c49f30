/*
 * Draws the past dictations by day, with notices above them, the coming meetings beside them once
 * upcoming.isConnected is true, and a bar below while rows are selected. Rows and actions arrive
 * as props; the tab itself holds only the selection and the alert for failed work. The selection
 * is made once at the top and handed to both the rows and the bar, so a toggle in a row shows in
 * the bar. The bar also gets run, through which its failures reach the alert.
 */
import "./history.css";
import { Ban, Cloud, type LucideIcon, Mic, Sparkles, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import type { useUpcomingEvents } from "#renderer/integrations/useUpcomingEvents.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { AlertDialog } from "#renderer/ui/Dialog.tsx";
import { formatHistoryDayLabel } from "#renderer/ui/dateFormatting.ts";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { KeyCaps, Spinner } from "#renderer/ui/Marks.tsx";
import { Banner, EmptyState } from "#renderer/ui/Places.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { TranscriptionItem } from "#types/store.ts";
import { groupRuns } from "#utils/activity/groupRuns.ts";
import { HistorySelectionBar } from "./HistorySelectionBar.tsx";
import { TranscriptionCard, type TranscriptionCardProps } from "./TranscriptionCard.tsx";
import { UpcomingMeetingsStrip } from "./UpcomingMeetingsStrip.tsx";
import { type TranscriptionSelection, useTranscriptionSelection } from "./useTranscriptionSelection.ts";

export interface TranscriptionHistoryTabProps
	extends Pick<TranscriptionCardProps, "onOpenSettings" | "onShowAudioInFolder" | "onRetryTranscription"> {
	/** Newest first. */
	history: TranscriptionItem[];
	/**
	 * While true, a spinner takes the place of the list and of the empty state, so nobody reads
	 * that there are no dictations before they have been loaded.
	 */
	isLoading: boolean;
	/** That starts a dictation. */
	hotkey: string;
	showCloudMigrationBanner: boolean;
	/**
	 * Called with false when the notice is closed or its action is used.
	 */
	setShowCloudMigrationBanner: (isShown: boolean) => void;
	aiCTADismissed: boolean;
	setAiCTADismissed: (isDismissed: boolean) => void;
	/** Dictations are tidied up. */
	useCleanupModel: boolean;
	copyToClipboard: (text: string) => void;
	/**
	 * May be missing; the cards then get undefined as their onPaste.
	 */
	pasteTranscription?: (text: string) => void;
	/** These two ask first. */
	deleteTranscription: (id: number) => void;
	clearAllTranscriptions: () => void;
	/**
	 * Handed in rather than fetched here, because the view around the tab needs the same answer
	 * for its width.
	 */
	upcoming: ReturnType<typeof useUpcomingEvents>;
}

export function TranscriptionHistoryTab(props: TranscriptionHistoryTabProps) {
	const { history, isLoading, upcoming } = props;
	const { t } = useTranslation();
	// Only the warning depends on this. Rows that are in the history are listed either way.
	const isKept = useSettingsStore((settings) => settings.dataRetentionEnabled);
	// Built from the current history on each render: a chosen row that has left the list no longer
	// counts, and at a count of 0 the bar disappears.
	const selection = useTranscriptionSelection(history);
	const { alertDialog, showAlertDialog, hideAlertDialog } = useDialogs();

	// Takes work that has already begun and adds only what happens when it fails. A failed
	// deletion gets its own title and description, any other failure just the general error title.
	// The promise has to reject for this to work, as those of the selection do; a result that
	// merely says it failed would pass unnoticed.
	const run = (work: Promise<void>, kind?: "delete") => {
		const tell = () =>
			showAlertDialog(
				kind === "delete"
					? {
							title: t("controlPanel.history.couldNotDeleteTitle"),
							description: t("controlPanel.history.couldNotDeleteDescriptionGeneric"),
						}
					: { title: t("common.error") },
			);
		work.catch(tell);
	};
	return (
		<>
			<Notices {...props} />
			<div
				className={upcoming.isConnected ? "grid items-start gap-10 sm:grid-cols-[minmax(0,1fr)_16rem]" : ""}
			>
				<div className="history-log pb-20">
					{upcoming.isConnected && (
						<h2 className="muted small font-semibold">{t("upcoming.transcriptions")}</h2>
					)}
					{!isKept && (
						<Banner icon={Ban} tone="warning" className="my-2">
							{t("controlPanel.history.dataRetentionDisabled")}
						</Banner>
					)}
					{isLoading ? (
						<p role="status" className="muted cluster justify-center p-8">
							<Spinner />
							{t("controlPanel.loading")}
						</p>
					) : history.length === 0 ? (
						<NoDictations hotkey={props.hotkey} />
					) : (
						<Days {...props} selection={selection} />
					)}
				</div>
				{upcoming.isConnected && (
					<aside className="sticky top-5 max-sm:hidden" aria-label={t("upcoming.title")}>
						<UpcomingMeetingsStrip events={upcoming.events} isLoading={upcoming.isLoading} />
					</aside>
				)}
			</div>
			{selection.count > 0 && <HistorySelectionBar selection={selection} run={run} />}
			<AlertDialog {...alertDialog} onClose={hideAlertDialog} />
		</>
	);
}

/**
 * The button to clear everything sits in the heading of the first day only, yet it empties the
 * whole history and not just that day. It calls the prop directly, since the question is asked
 * there.
 */
function Days(props: TranscriptionHistoryTabProps & { selection: TranscriptionSelection }) {
	const { history, selection, clearAllTranscriptions } = props;
	const { t } = useTranslation();
	// The translated day label is both what rows are grouped by and the heading above them. The
	// first item of a group supplies the React key, so a group must hold at least one.
	const days = groupRuns(history, ({ timestamp }) => formatHistoryDayLabel(timestamp, t));
	return days.map(({ label, items }, index) => (
		<section key={items[0]!.id}>
			<div className="day-head">
				<h3>{label}</h3>
				{index === 0 && (
					<Button size="sm" look="quiet" onClick={clearAllTranscriptions}>
						{t("controlPanel.history.clearAll")}
					</Button>
				)}
			</div>
			{items.map((item) => (
				<TranscriptionCard
					key={item.id}
					item={item}
					onCopy={props.copyToClipboard}
					onPaste={props.pasteTranscription}
					onDelete={props.deleteTranscription}
					onShowAudioInFolder={props.onShowAudioInFolder}
					onRetryTranscription={props.onRetryTranscription}
					onOpenSettings={props.onOpenSettings}
					isSelected={selection.isSelected(item.id)}
					onToggleSelect={selection.toggle}
				/>
			))}
		</section>
	));
}

/**
 * The formatted hotkey is split at its plus signs to get one cap for each key: a label of
 * "Ctrl+Space" gives the two caps Ctrl and Space.
 */
function NoDictations({ hotkey }: { hotkey: string }) {
	const { t } = useTranslation();
	return (
		<EmptyState
			icon={Mic}
			title={t("controlPanel.history.empty")}
			description={
				<span className="cluster flex-wrap justify-center">
					{t("controlPanel.history.press")}
					<KeyCaps keys={formatHotkeyLabel(hotkey).split("+")} isJoined />
					{t("controlPanel.history.toStart")}
				</span>
			}
		/>
	);
}

/**
 * The two notices don't depend on each other and may stand together. The second needs both
 * conditions: cleanup is off and the notice hasn't been dismissed.
 */
function Notices(props: TranscriptionHistoryTabProps) {
	const { onOpenSettings, setShowCloudMigrationBanner, setAiCTADismissed } = props;
	const { t } = useTranslation();
	// The setter hides the notice at once, while the entry in localStorage outlasts this window.
	// Storage holds strings only, hence "true" in quotes.
	const closeMigration = () => {
		localStorage.setItem("cloudMigrationShown", "true");
		setShowCloudMigrationBanner(false);
	};
	return (
		<>
			{props.showCloudMigrationBanner && (
				<Notice
					icon={Cloud}
					title={t("controlPanel.cloudMigration.title")}
					text={t("controlPanel.cloudMigration.description")}
					action={t("controlPanel.cloudMigration.viewSettings")}
					onAct={() => {
						// Going to the settings counts as having seen the notice, so it is closed
						// as well.
						closeMigration();
						onOpenSettings?.("transcription");
					}}
					onClose={closeMigration}
				/>
			)}
			{!props.useCleanupModel && !props.aiCTADismissed && (
				<Notice
					icon={Sparkles}
					title={t("controlPanel.aiCta.title")}
					text={t("controlPanel.aiCta.description")}
					action={t("controlPanel.aiCta.enable")}
					onAct={() => onOpenSettings?.("intelligence")}
					onClose={() => {
						// Only closing is remembered here. The action just opens the settings, and
						// the notice stays until it is closed or cleanup is switched on.
						localStorage.setItem("aiCTADismissed", "true");
						setAiCTADismissed(true);
					}}
				/>
			)}
		</>
	);
}

/**
 * A notice never hides itself: both callbacks belong to the caller, and an action that should also
 * dismiss has to do so in onAct.
 */
interface NoticeProps {
	icon: LucideIcon;
	title: string;
	text: string;
	action: string;
	onAct: () => void;
	onClose: () => void;
}
function Notice({ icon, title, text, action, onAct, onClose }: NoticeProps) {
	const { t } = useTranslation();
	return (
		<Banner
			icon={icon}
			className="mb-3"
			actions={
				<>
					<Button size="sm" onClick={onAct}>
						{action}
					</Button>
					<IconButton icon={X} label={t("common.close")} onClick={onClose} />
				</>
			}
		>
			<b className="block font-semibold">{title}</b>
			{text}
		</Banner>
	);
}
