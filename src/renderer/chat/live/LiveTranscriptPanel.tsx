import "./live.css";
import { Ellipsis, MessageCircle } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { LiveSourceIcon } from "#renderer/meetings/LiveSourceIcon.tsx";
import { isBeingRecorded } from "#renderer/meetings/useLiveCall.ts";
import { useLiveCallStatusLine } from "#renderer/meetings/useLiveCallStatusLine.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Menu, MenuItem, MenuLabel, MenuLine } from "#renderer/ui/Menu.tsx";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import { WindowedList } from "#renderer/ui/WindowedList.tsx";
import type { LiveCallMeta, LiveCallSnapshot } from "#types/liveCall.ts";
import { callStart, findNearestSegment } from "#utils/chat/callTime.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import { settle } from "#utils/lib/settle.ts";
import { getLiveIntervalLabelKey } from "#utils/meetings/liveTranscriptLabels.ts";
import { LIVE_TRANSCRIPT_INTERVAL_OPTIONS } from "#utils/settings/clampLiveTranscriptInterval.ts";
import { LiveTranscriptBanner, openTranscriptionSettings } from "./LiveTranscriptBanner.tsx";
import { ResizeHandle } from "./ResizeHandle.tsx";
import { useCallClock } from "./useCallClock.ts";
import type { CallTimeFocus } from "./useLiveChat.ts";

const LINE_PX = 30;
const FOLLOW_PX = 24;
const FOUND_TOP_PX = 12;
const FOUND_MS = 2500;
const COPIED_MS = 1500;

interface LiveTranscriptPanelProps {
	snapshot: LiveCallSnapshot;
	noteTitle: string | null;
	/** Beside the chat, or over it. */
	layout: "column" | "drawer";
	width: number;
	onWidthChange: (width: number) => void;
	onAsk: () => void;
	onAskLine: (seconds: number, text: string) => void;
	/** A moment to be shown. */
	focus?: CallTimeFocus;
	/** The call is attached already. */
	asked: boolean;
}
/** What has been said in the running call, or in the last one. */
export function LiveTranscriptPanel(props: LiveTranscriptPanelProps) {
	const { snapshot, layout, width, onAsk, onAskLine, focus, asked } = props;
	const { t } = useTranslation();
	const { meta, segments } = snapshot;
	const title = meta.active ? (props.noteTitle ?? t("chat.live.panel.title")) : t("chat.live.panel.ended");
	const start = callStart(meta);
	const [found, setFound] = useMomentary<number | null>(null, FOUND_MS);
	const [copiedId, setCopiedId] = useMomentary<string | null>(null, COPIED_MS);
	const [shown, setShown] = useState<CallTimeFocus>();
	if (focus && focus !== shown) {
		setShown(focus);
		const nearest = findNearestSegment(segments, start, focus.seconds);
		if (nearest !== null) setFound(nearest);
	}
	const copy = async (id: string, text: string) => {
		if ((await settle(bridge.writeClipboard(text))).success) setCopiedId(id);
	};
	const isColumn = layout === "column";
	return (
		<section
			className={classes("live-panel", layout)}
			aria-label={title}
			style={isColumn ? { width } : undefined}
		>
			{isColumn && <ResizeHandle width={width} onChange={props.onWidthChange} />}
			<header>
				<b className="grow truncate" title={title}>
					{title}
				</b>
				{meta.active && <LiveTranscriptOptions meta={meta} />}
			</header>
			<CallState meta={meta} />
			{segments.length === 0 && (meta.active || meta.sessionId === null) && (
				<p className="none">
					{meta.sessionId === null
						? t("chat.live.panel.noCall")
						: t(meta.mode === "stream" ? "chat.live.panel.emptyStream" : "chat.live.panel.empty")}
				</p>
			)}
			{segments.length > 0 && (
				<WindowedList
					label={title}
					items={segments}
					keyOf={({ id }) => id}
					rowHeight={LINE_PX}
					current={found ?? undefined}
					currentTop={FOUND_TOP_PX}
					followsEnd
					nearEnd={FOLLOW_PX}
					startsAtEnd={!focus}
					textOf={({ text }) => text}
					className="live-lines"
				>
					{({ id, text, source, timestamp }, index, isStop) => {
						const seconds = Math.max(0, (timestamp - (start ?? timestamp)) / 1000);
						const tabIndex = isStop ? 0 : -1;
						return (
							<div className={classes("said", index === found && "is-lit")}>
								<time>{formatClock(seconds)}</time>
								<LiveSourceIcon source={source} />
								<p dir="auto" data-words>
									{text}
								</p>
								<span className="tools">
									<Button size="sm" tabIndex={tabIndex} onClick={() => onAskLine(seconds, text)}>
										{t("chat.live.line.ask")}
									</Button>
									<Button size="sm" tabIndex={tabIndex} onClick={() => void copy(id, text)}>
										{t(id === copiedId ? "chat.live.line.copied" : "chat.live.line.copy")}
									</Button>
								</span>
							</div>
						);
					}}
				</WindowedList>
			)}
			{meta.active && !asked && (
				<footer>
					<Button size="sm" icon={MessageCircle} onClick={onAsk}>
						{t("chat.live.panel.ask")}
					</Button>
				</footer>
			)}
		</section>
	);
}

/** Its clock is drawn each second, the lines are not. */
function CallState({ meta }: { meta: LiveCallMeta }) {
	const { t } = useTranslation();
	const { now, elapsed } = useCallClock(meta);
	const status = useLiveCallStatusLine(meta, now);
	if (meta.sessionId === null) return null;
	const failure =
		meta.active && meta.lastError ? t("chat.live.status.failed", { error: meta.lastError }) : null;
	return (
		<>
			<div className="state num">
				<Dot tone={isBeingRecorded(meta) ? "recording" : "plain"} />
				{/* No line begins or ends with a point */}
				{[elapsed, status].filter(Boolean).join(" · ").replaceAll(" · ", "\u00a0·\u00a0")}
				<LiveTranscriptBanner meta={meta} now={now} placement="status" />
			</div>
			{failure && (
				<p className="failed truncate" role="alert" title={failure}>
					{failure}
				</p>
			)}
			<LiveTranscriptBanner meta={meta} now={now} placement="block" />
		</>
	);
}

function LiveTranscriptOptions({ meta }: { meta: LiveCallMeta }) {
	const { t } = useTranslation();
	const interval = useSettingsStore((state) => state.liveTranscriptIntervalSeconds);
	const setInterval = useSettingsStore((state) => state.setLiveTranscriptIntervalSeconds);
	const label = t("chat.live.panel.more");
	return (
		<Menu label={label} align="end" trigger={<BareIconButton icon={Ellipsis} label={label} title={label} />}>
			{meta.sessionId !== null && meta.mode === "interval" && (
				<>
					<MenuLabel>{t("chat.live.interval.label")}</MenuLabel>
					{LIVE_TRANSCRIPT_INTERVAL_OPTIONS.map((seconds) => (
						<MenuItem key={seconds} isChecked={seconds === interval} onSelect={() => setInterval(seconds)}>
							{t(getLiveIntervalLabelKey(seconds))}
						</MenuItem>
					))}
					<MenuLine />
				</>
			)}
			<MenuItem onSelect={openTranscriptionSettings}>{t("chat.live.panel.transcriptionSettings")}</MenuItem>
		</Menu>
	);
}
