/*
 * Records a hotkey on a button whose focus is the switch: gaining it starts a recording, losing it
 * ends one, whatever the cause. Key events and the Globe key pass through one `KeyCapture`, mouse
 * buttons go around it, and all of them meet in `submit`, which refuses a hotkey or hands it to
 * `onChange` and blurs the button. The main process is told of both start and end, and at the end
 * may receive the accepted dictation key. A refusal leaves the recording running for another try.
 */
import "./hotkeys.css";
import { Globe } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { announce } from "#renderer/ui/announce.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { KeyCaps } from "#renderer/ui/Marks.tsx";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { isGlobeLikeHotkey } from "#utils/hotkeys/hotkeyForms.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { formatHotkeyLabel } from "./formatHotkeyLabel.ts";
import { KeyCapture, readKeyLabels } from "./keyCapture.ts";
import { Refusal } from "./Refusal.tsx";

const MESSAGE_MS = 4000;
/**
 * Key codes that press a focused button, and so may arrive just because someone tried to activate
 * this one.
 */
const PRESSING = ["Enter", "NumpadEnter", "Space"];
/**
 * Indexed by `MouseEvent.button`. Left, middle and right (0 to 2) have no entry and keep their
 * usual work.
 */
const MOUSE_BUTTONS: Record<number, HotkeyString> = { 3: "MouseButton4", 4: "MouseButton5" };

interface HotkeyInputProps {
	/** What the hotkey is for, where there are several. */
	purpose?: string;
	value: HotkeyString | null;
	/** Receives each hotkey that was recorded and not refused. */
	onChange: (hotkey: HotkeyString) => void;
	/** Recording has ended. */
	onBlur?: () => void;
	/** Why a hotkey can't be taken; nothing when it can. */
	validate?: (hotkey: HotkeyString) => string | null | undefined;
	/** The main process then holds a recorded key at once, before the settings know it. */
	isForDictation?: boolean;
	disabled?: boolean;
	autoFocus?: boolean;
	variant?: "default" | "hero";
}

/**
 * Callers don't wait for the answer. The async wrapper turns an error thrown by the bridge into a
 * rejection for `inBackground`.
 */
const setListening = (isListening: boolean, hotkey: HotkeyString | null) =>
	inBackground(logger, "Hotkey recording", async () => bridge.setHotkeyListeningMode(isListening, hotkey));

/** Records a hotkey while it has the focus. Until then and afterwards it shows the one in use. */
export function HotkeyInput(props: HotkeyInputProps) {
	const {
		value,
		onChange,
		onBlur,
		validate,
		isForDictation,
		disabled,
		autoFocus,
		variant = "default",
	} = props;
	const { t } = useTranslation();
	const { platform, hotkeys } = getCachedCapabilities();
	const button = useRef<HTMLButtonElement>(null);
	// One capture for the component's whole life. It changes in place without causing a render, so
	// `labels` below copies what is to be drawn.
	const [capture] = useState(() => new KeyCapture(platform));
	// Carries the hotkey from `submit` to `end`. It is a ref because the blur runs `end` before
	// any new render could bring it state.
	const accepted = useRef<HotkeyString | null>(null);
	const hasPressed = useRef(false);
	const [isCapturing, setIsCapturing] = useState(false);
	const [labels, setLabels] = useState<string[]>([]);
	/** A new object each time: the same refusal again stands as long as the first. */
	const [message, setMessage] = useMomentary<{ text: string } | null>(null, MESSAGE_MS);

	// A button removed while it has the focus may get no blur, and the main process would go on
	// listening.
	useEffect(() => () => setListening(false, null), []);

	// A null hotkey means that the keys make none yet, so only the labels are refreshed.
	// "Control+Alt+ß" and "Control++" are refused by their signs before `validate` is asked;
	// "Control+K" goes on to it.
	const submit = (hotkey: HotkeyString | null) => {
		if (hotkey) {
			// Desktops know no others by name, and "+" stands between the keys.
			const refusal = /[^ -~]|\+$/.test(hotkey) ? t("hotkeyInput.otherSign") : validate?.(hotkey);
			setMessage(refusal ? { text: refusal } : null);
			// Clears the held keys after a refusal too, so the next try doesn't build on the
			// refused one.
			capture.reset();
			if (!refusal) {
				// Must come before the blur below, which runs `end` at once, and `end` reads this.
				// `onChange` likewise reaches the parent before `onBlur`.
				accepted.current = isForDictation ? hotkey : null;
				onChange(hotkey);
				button.current?.blur();
				announce(formatHotkeyLabel(hotkey)); // what had the keyboard says nothing any more
			}
		}
		setLabels(capture.labels);
	};
	// An effect event sees the latest props, such as `validate`, without the bridge subscription
	// being renewed on every render.
	const pressGlobe = useEffectEvent(() => {
		setMessage(null);
		capture.globeDown();
		setLabels(capture.labels);
	});
	const releaseGlobe = useEffectEvent(() => submit(capture.globeUp()));
	useEffect(() => {
		// Globe presses come through the bridge instead of key events, and are heard only during a
		// recording.
		if (!isCapturing || !hotkeys.supportsGlobeKey) return;
		return joinStops([
			bridge.onGlobeKeyPressed(() => pressGlobe()),
			bridge.onGlobeKeyReleased(() => releaseGlobe()),
		]);
	}, [isCapturing, hotkeys.supportsGlobeKey]);

	const start = () => {
		capture.reset();
		hasPressed.current = false;
		setMessage(null);
		setIsCapturing(true);
		setListening(true, null);
		// Recording doesn't wait for the layout. A key pressed before it arrives is read with the
		// labels the capture already has.
		inBackground(logger, "What stands on the keys", async () => {
			capture.keyLabels = await readKeyLabels();
		});
	};
	const end = () => {
		capture.reset();
		setLabels([]);
		setMessage(null);
		setIsCapturing(false);
		// Null after Escape, Tab or a click elsewhere. Clearing the ref next keeps an old hotkey
		// from being handed over when a later recording is abandoned.
		setListening(false, accepted.current);
		accepted.current = null;
		onBlur?.();
	};
	// Wraps keydown and keyup in the same checks, in this order: Tab leaves, Escape alone cancels,
	// a first Enter or Space is swallowed, and the rest reaches the capture.
	const hear = (listen: (event: KeyboardEvent) => HotkeyString | null) => (event: KeyboardEvent) => {
		// Tab alone moves on, or nobody could pass this control without a mouse.
		if (event.code === "Tab" && !event.ctrlKey && !event.altKey && !event.metaKey && !capture.isGlobeDown)
			return;
		// Otherwise Space or Enter would click the button and combinations could set off shortcuts
		// of the page.
		event.preventDefault();
		event.stopPropagation();
		const isAlone = !event.shiftKey && !event.ctrlKey && !event.altKey && !event.metaKey;
		if (event.code === "Escape" && isAlone) return button.current?.blur();
		// Only one event is forgiven: a second Enter goes to the capture like other keys.
		const isFirst = !hasPressed.current;
		hasPressed.current = true;
		// It listens already, which whoever presses a button by its keys can't know.
		if (isFirst && PRESSING.includes(event.code)) return;
		submit(listen(event));
	};
	// A mouse button is complete in itself, so it goes straight to `submit`. Outside a recording
	// the event is left to the browser.
	const hearMouse = (event: MouseEvent) => {
		const hotkey = MOUSE_BUTTONS[event.button];
		if (!isCapturing || !hotkey || !hotkeys.supportsMouseButtonHotkeys) return;
		event.preventDefault();
		event.stopPropagation();
		submit(hotkey);
	};

	return (
		<div>
			<button
				ref={button}
				type="button"
				className={classes("hotkey", variant === "hero" && "hotkey-hero")}
				aria-label={[props.purpose, t("hotkeyInput.ariaLabel")].filter(Boolean).join(": ")}
				aria-description={value ? formatHotkeyLabel(value) : undefined}
				data-capturing={isCapturing || undefined}
				disabled={disabled}
				// biome-ignore lint/a11y/noAutofocus: a step of the first run asks for nothing else
				autoFocus={autoFocus}
				onFocus={start}
				onBlur={end}
				onKeyDown={hear((event) => capture.keyDown(event))}
				onKeyUp={hear((event) => capture.keyUp(event))}
				onMouseDown={hearMouse}
			>
				{isCapturing ? (
					<Listening labels={labels} isGlobeDown={capture.isGlobeDown} isHero={variant === "hero"} />
				) : (
					<Chosen hotkey={value} isHero={variant === "hero"} canChange={!disabled} />
				)}
			</button>
			{message && <Refusal>{message.text}</Refusal>}
		</div>
	);
}

function Listening({
	labels,
	isGlobeDown,
	isHero,
}: {
	labels: string[];
	isGlobeDown: boolean;
	isHero: boolean;
}) {
	const { t } = useTranslation();
	const isMac = getCachedCapabilities().platform === "darwin";
	const globeHint = isHero ? "hotkeyInput.fnHeldHint" : "hotkeyInput.fnCaptureHint";
	const emptyHint = isMac ? "hotkeyInput.pressAnyKeyMac" : "hotkeyInput.pressAnyKey";
	// A held Globe key decides first, then any keys shown; the invitation to press something is
	// left for when there are neither.
	const hint = isGlobeDown ? globeHint : labels.length > 0 ? "hotkeyInput.keyHint" : emptyHint;
	return (
		<>
			<span className="cluster">
				<span className="dot dot-primary animate-[breathe_1.6s_infinite]" />
				<b>{t("hotkeyInput.listening")}</b>
			</span>
			{labels.length > 0 && <KeyCaps keys={labels} isJoined />}
			<span className="hint">{t(hint)}</span>
		</>
	);
}

interface ChosenProps {
	hotkey: HotkeyString | null;
	isHero: boolean;
	canChange: boolean;
}
/**
 * Shows "Ctrl+Shift+R" as three caps by splitting the label at "+", and a Globe key as an icon.
 */
function Chosen({ hotkey, isHero, canChange }: ChosenProps) {
	const { t } = useTranslation();
	// Has to come before `formatHotkeyLabel`, which would turn null into the default hotkey and
	// make an empty slot look filled.
	if (!hotkey) return <span className="muted">{t("hotkeyInput.clickToSet")}</span>;
	return (
		<>
			{isGlobeLikeHotkey(hotkey) ? (
				<span className="keys">
					<kbd className="kbd">
						<Icon of={Globe} />
					</kbd>
					{!isHero && t("hotkeyInput.globe")}
				</span>
			) : (
				<KeyCaps keys={formatHotkeyLabel(hotkey).split("+")} isJoined />
			)}
			{canChange && <span className="hint">{t("hotkeyInput.clickToChange")}</span>}
		</>
	);
}
