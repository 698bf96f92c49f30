/*
 * Describes the scenes and the order in which they are photographed. Bases without a name hold the
 * query, the way to open a window and the selector to wait for; entries spread them and override
 * single keys, where the later key wins. The open functions run inside the application and prepare
 * notes, credentials or live state before they show a window, while act is source text that clicks
 * through the page afterwards. Nothing is reset in between: replaced methods, saved notes and
 * environment values last for the run, which is why some entries depend on their place in the
 * list.
 */
import { ACCOUNT_SCENES } from "./accountScenes.ts";
import { ACTIVITY_SCENES } from "./activityScenes.ts";
import { FIRST_RUN_SCENES } from "./firstRunScenes.ts";
import type { Scene } from "./scene.ts";

/**
 * Without resized, as in panel-large, the window is photographed at the size it has when it opens;
 * the other entries add a size of their own.
 */
const panel: Omit<Scene, "name"> = {
	query: "panel=true",
	open: async ({ made }, noteId) => {
		// The message goes to the panel's window, so the window has to be there before the note
		// can be asked for.
		await made.windowManager.createControlPanelWindow();
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null });
	},
	shows: ".note-title",
};
const size = { width: 1280, height: 800 };
const chat: Omit<Scene, "name"> = {
	query: "panel=true",
	open: ({ made }, noteId) => {
		const [conversation] = made.databaseManager.getConversationsForNote(noteId);
		// A note without a conversation gives null here instead of failing, but the wait for an
		// answer with sources would then run out and the scene would count as empty.
		const conversationId = conversation?.id ?? null;
		return made.windowManager.chatPopoutBackToApp({
			conversationId,
			scope: { kind: "all" },
			attachments: [],
		});
	},
	shows: ".answer .sources",
};
const popout: Omit<Scene, "name"> = {
	query: "chat-popout=true",
	open: ({ made }, noteId) => {
		const [conversation] = made.databaseManager.getConversationsForNote(noteId);
		const conversationId = conversation?.id ?? null;
		// The literal type of kind has to survive, because a plain string would be too wide for a
		// scope that tells its kinds apart by it.
		const scope = { kind: "note" as const, noteId, title: "Kitchen refit, week 3" };
		return made.windowManager.openConversationInChatPopout({ conversationId, scope, attachments: [] });
	},
	shows: ".answer .sources",
};
/** A call that others have been speaking in for a while. */
const liveCall: Omit<Scene, "name"> = {
	query: popout.query,
	open: async ({ made }, noteId) => {
		const said = [
			["mic", "Let us go through the list once more, from the top."],
			["system", "Sockets on Monday. Plaster on Tuesday. The worktop waits for the window."],
			["system", "And the tiles? They are still in the shop, as far as I know."],
			["mic", "I can ring them after this."],
		] as const;
		// 761 seconds ago, the same number as recordedSeconds below, so that the clock of the call
		// and its recorded length agree at 12 minutes and 41 seconds.
		const startedAt = Date.now() - 761_000;
		// Replaces the method on the living object, so whoever asks it for the state of the call
		// gets this one, with no recording or engine running. The start is fixed once, whereas the
		// times of the next and the last pass are worked out anew at each request and stay 52
		// seconds ahead and 30 behind. It is not put back afterwards.
		made.liveCallTranscriber.snapshot = () => ({
			revision: 1,
			meta: {
				active: true,
				sessionId: "demo",
				intervalSeconds: 90,
				noteId,
				kind: "meeting",
				mode: "interval",
				engine: { route: "local", provider: "whisper", model: "base" },
				status: "recording",
				startedAt,
				endedAt: null,
				recordedSeconds: 761,
				transcribedThroughSeconds: 730,
				backfillSeconds: 0,
				lagSeconds: 0,
				behind: false,
				watching: true,
				nextPassAt: Date.now() + 52_000,
				lastPassAt: Date.now() - 30_000,
				lastError: null,
			},
			segments: said.map(([source, text], index) => {
				// Lines are 11 seconds apart, counted from the start of the call: the first at 718
				// seconds, the last at 718 + 3 * 11 = 751, ten seconds before the present moment.
				// The factor 1000 turns seconds into the milliseconds of startedAt.
				return { id: `demo:${index}`, text, source, timestamp: startedAt + (718 + index * 11) * 1000 };
			}),
		});
		// A popout left by an earlier scene shows a conversation; without this it could be taken
		// for the one with the call.
		made.windowManager.chatPopoutWindow?.destroy();
		await made.windowManager.openLiveCallInChatPopout();
	},
	shows: ".live-panel .said",
};
/**
 * act is one expression that gives a promise, so other scenes can put .then behind it or await in
 * front of it. It resolves when the first recording is in the list, and has no limit of its own.
 */
const recordings = {
	shows: ".segmented [data-value=recordings]",
	act: `(async () => {
		document.querySelector(".segmented [data-value=recordings]").click();
		while (!document.querySelector(".recording")) await new Promise((next) => setTimeout(next, 50));
	})()`,
};
/**
 * Two waits follow one another: shows waits for the list of sections, then act clicks one of them
 * and waits for something that belongs to it. With "hotkeys" and ".hotkey" it clicks
 * [data-section-id=hotkeys] and goes on when ".settings .hotkey" exists.
 */
const settings = (section: string, shows: string): Omit<Scene, "name"> => ({
	query: "panel=true",
	open: async ({ made }) => {
		await made.windowManager.createControlPanelWindow();
		// Opens the settings at the same section whichever one is wanted; the click in act does
		// the rest.
		made.windowManager.sendToControlPanel("show-settings", "general");
	},
	shows: ".settings [data-section-id]",
	act: `(async () => {
		document.querySelector(".settings [data-section-id=${section}]").click();
		while (!document.querySelector(".settings ${shows}")) await new Promise((next) => setTimeout(next, 50));
	})()`,
});
/**
 * There is no open here: size makes photograph create a window of its own and load the address
 * into it. The splash would pass by itself, so its timers are cleared as soon as the awaited part
 * is there.
 */
const splash = { size: { width: 520, height: 400 }, isFrozen: true };

const wizard: Omit<Scene, "name"> = {
	query: "model-wizard=true",
	open: ({ made }) => made.windowManager.showModelWizardWindow({ role: "both", source: "onboarding" }),
	shows: "h1",
};
/** One card after the other, each with "Next". */
const choose = (...cards: number[]) => `(async () => {
	for (const card of ${JSON.stringify(cards)}) {
		await new Promise((next) => setTimeout(next, 200));
		document.querySelectorAll(".item-cover")[card].click();
		await new Promise((next) => setTimeout(next, 50));
		document.querySelector("section > footer .btn-primary").click();
	}
})()`;

/** Connected to a workspace that only this scene knows. */
const slack: Omit<Scene, "name"> = {
	query: "panel=true",
	open: async ({ made }, noteId) => {
		// The positions matter, because the recent targets below are picked by index.
		const names = ["#choir", "#general", "#garden-plan", "#kitchen", "#releases", "@Ines Holm"];
		const targets = names.map((name) => ({ id: name, name }));
		// Answers in place of the real adapter, so the list of channels needs no network.
		const listTargets = async () => ({ success: true, targets, truncated: false });
		// If no adapter is registered under this name, the method lands on a throwaway object and
		// nothing fails here.
		Object.assign(made.pushAdapters.get("slack") ?? {}, { listTargets });
		// Both methods are replaced together: one says that slack is connected, the other hands
		// out an empty credential to whoever asks for it. integrations-connect changes the first
		// again, and the next scene built on this base sets it back.
		Object.assign(made.integrationCredentials, { listConnectedSlugs: () => ["slack"], get: () => ({}) });
		made.databaseManager.upsertIntegrationConnection({
			slug: "slack",
			account_label: "@marit · Northpier",
			target_id: "#kitchen",
			target_name: "#kitchen",
			last_error: "ratelimited",
			recent_targets: JSON.stringify([targets[3], targets[5]]),
		});
		// A new panel opens after the connection is in place, so it can't show what an older one
		// had loaded before.
		made.windowManager.controlPanelWindow?.destroy();
		await made.windowManager.createControlPanelWindow();
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null });
	},
	shows: ".rail .lucide-plug",
	act: `(async () => {
		document.querySelector(".rail .lucide-plug").closest("button").click();
		while (!document.querySelector(".panel .select")) await new Promise((next) => setTimeout(next, 50));
	})()`,
};

/**
 * The order counts. panel-empty stands first because the notes are made before the first scene
 * that lacks isEmpty, and the splash scenes after it already set that off. Scenes that share a
 * query may also share a window, so they have to open or act in a way that doesn't depend on what
 * the one before left on the screen.
 */
export const SCENES: Scene[] = [
	{
		name: "panel-empty",
		query: "panel=true",
		isEmpty: true,
		open: ({ made }) => made.windowManager.createControlPanelWindow(),
		shows: ".statusbar",
		resized: size,
	},
	{ name: "splash-maker", query: "splash=maker&panel=true", shows: ".tiles :last-child", ...splash },
	{ name: "splash-product", query: "splash=product&panel=true", shows: ".splash .product", ...splash },
	{ name: "panel-large", ...panel },
	{ name: "panel-small", ...panel, resized: { width: 1024, height: 640 } },
	{ name: "panel", ...panel, resized: size },
	{ name: "panel-zoomed", ...panel, resized: size, isLarge: true },
	{
		name: "panel-search",
		...panel,
		resized: size,
		act: `(async () => {
			document.querySelector(".search-button").click();
			for (let turn = 0; turn < 50 && !document.querySelector("[role=option]"); turn++)
				await new Promise((next) => setTimeout(next, 100));
		})()`,
	},
	{
		name: "recordings",
		...panel,
		...recordings,
		act: `${recordings.act}.then(() => document.querySelectorAll(".recording .check")[1].click())`,
		resized: size,
	},
	{
		name: "summaries",
		...panel,
		shows: ".segmented [data-value=brews]",
		act: `(async () => {
			document.querySelector(".segmented [data-value=brews]").click();
			while (!document.querySelector(".summaries .prose")) await new Promise((next) => setTimeout(next, 50));
		})()`,
		resized: size,
	},
	{ name: "recordings-small", ...panel, ...recordings, resized: { width: 1024, height: 640 } },
	{
		name: "recordings-transcript",
		query: "panel=true",
		open: async ({ made }) => {
			// Long on purpose for the picture: a title of this length has to be wrapped or cut
			// somewhere.
			const title =
				"Minutes of the meeting about the new kitchen, with everything that was said about sockets";
			// A note of its own, so that the transcript doesn't touch the one the other scenes
			// open. Its id is passed on below instead of the noteId that open is given.
			const { note } = made.databaseManager.saveNote(title, "The plasterer starts on **Tuesday**.");
			// The third item, where there is one, is merged over the common fields; Object.assign
			// skips it when it is undefined. Timestamps grow by 12,000 a line, so the fifth has
			// 48,000. The speakers differ in how far they are known: Mira has a name, Tomas is a
			// suggestion, and speaker_2 has neither.
			const lines = [
				["you", "The plasterer can start on Tuesday, provided the sockets are moved first."],
				["speaker_1", "I have time on Monday after four.", { speakerName: "Mira" }],
				["speaker_1", "And somebody has to clear the hallway.", { speakerName: "Mira" }],
				["speaker_2", "Then I'll bring the tiles on Wednesday. Sage or chalk?"],
				["speaker_3", "Sage.", { suggestedName: "Tomas" }],
			].map(([speaker, text, more], index) =>
				Object.assign({ speaker, text, source: "system", timestamp: index * 12_000 }, more),
			);
			// The transcript is stored as text, and has to be in place before the panel opens the
			// note.
			made.databaseManager.updateNote(note.id, { transcript: JSON.stringify(lines) });
			await made.windowManager.createControlPanelWindow();
			made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
		},
		shows: recordings.shows,
		act: `(async () => {
			await ${recordings.act};
			document.querySelector(".recording .item-cover").click();
			for (let turn = 0; turn < 50 && !document.querySelector(".unnamed"); turn++)
				await new Promise((next) => setTimeout(next, 50));
			document.querySelector(".unnamed").click();
		})()`,
		resized: size,
	},
	{
		name: "panel-formats",
		query: "panel=true",
		open: async ({ made }) => {
			// One piece for each kind of block, joined by blank lines so that Markdown doesn't run
			// them together. The piece that starts with "[brew:" belongs to the chip that shows
			// waits for; without it the scene would count as empty.
			const content = [
				"## On Monday",
				"The plasterer starts, **not** the painter. See [the offer](https://example.org/offer) and https://example.org/tiles.",
				"[brew:1|Summary|2026-01-31 10:00:00]",
				"- [x] Clear the hallway\n- [ ] Call Mira about ==the tiles==\n  - [ ] sage\n  - [ ] chalk",
				"1. Sockets\n2. Plaster\n   - walls first\n   - then the ceiling",
				"> ~~Two~~ three days, *if the wall is dry*.",
				"```sh\nsort offers.txt | head -3\n```\n\nThe file is `offers.txt`.",
				"---",
			].join("\n\n");
			const { note } = made.databaseManager.saveNote("Everything that a note can hold", content);
			await made.windowManager.createControlPanelWindow();
			made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
		},
		shows: ".brew-chip",
		resized: size,
	},
	{ name: "integrations", ...slack, resized: size },
	{
		name: "integrations-connect",
		...slack,
		resized: size,
		// Stands after the spread and so replaces the open of the base. No note is opened, since
		// act goes straight to the integrations.
		open: async ({ made }) => {
			Object.assign(process.env, { SLACK_CLIENT_ID: "1.2", SUPABASE_URL: "http://127.0.0.1:9" });
			// Undoes the connection that the scene before reported, so that the page offers to
			// connect.
			Object.assign(made.integrationCredentials, { listConnectedSlugs: () => [] });
			made.windowManager.controlPanelWindow?.destroy();
			await made.windowManager.createControlPanelWindow();
		},
		act: `(async () => {
			document.querySelector(".rail .lucide-plug").closest("button").click();
			while (!document.querySelector(".setting.app .btn")) await new Promise((next) => setTimeout(next, 50));
			document.querySelector(".setting.app .btn").click();
		})()`,
	},
	{ name: "integrations-small", ...slack, resized: { width: 1024, height: 640 } },
	{
		name: "integrations-send",
		...slack,
		resized: size,
		shows: ".note-title",
		act: `(async () => {
			const pause = (ms) => new Promise((next) => setTimeout(next, ms));
			const text = document.querySelector("article .prose");
			text.focus();
			const line = [...text.querySelectorAll("p")].at(-1);
			getSelection().setBaseAndExtent(text.querySelector("p"), 0, line, line.childNodes.length);
			for (let turn = 0; turn < 40 && !document.querySelector(".lucide-send"); turn++) await pause(50);
			await pause(300);
			document.querySelector(".lucide-send").closest("button").click();
			await pause(300);
			document.querySelector(".send-to input").focus();
		})()`,
	},
	{
		name: "panel-engines",
		...panel,
		resized: size,
		act: `(async () => {
			const pause = () => new Promise((next) => setTimeout(next, 300));
			const set = (key, newValue) => {
				localStorage[key] = newValue;
				dispatchEvent(new StorageEvent("storage", { key, newValue, storageArea: localStorage }));
			};
			const provider = { route: "ownProvider", provider: "openai", model: "gpt-5-mini", cloudMode: "byok" };
			const retired = { route: "onDevice", localModel: "gone" };
			const turbo = { route: "onDevice", localModel: "turbo" };
			set("modelPresets", JSON.stringify([
				{ id: "office", name: "Office", stt: turbo, llm: provider },
				{ id: "old", name: "From my old computer", stt: retired, llm: provider },
			]));
			set("whisperModel", "medium");
			set("textAgentModel", "gemma-3-1b-it-q4_k_m");
			document.querySelector(".statusbar button").click();
			for (let turn = 0; turn < 20 && !document.querySelector(".menu .select"); turn++) await pause();
			await pause();
			document.querySelector(".menu .select").click();
			await pause();
		})()`,
	},
	{ name: "settings-preferences", ...settings("general", ".segmented") },
	{ name: "settings-shortcuts", ...settings("hotkeys", ".hotkey") },
	{ name: "settings-vesktasks", ...settings("vesktasks", ".task-editor") },
	{ name: "settings-notifications", ...settings("notifications", "#settings-notifications") },
	{ name: "settings-account", ...settings("account", ".badge") },
	{ name: "settings-privacy", ...settings("privacyData", "#settings-permissions") },
	{ name: "settings-system", ...settings("system", "#settings-about") },
	{ name: "settings-models", ...settings("modelSelection", ".card") },
	{
		name: "overlay",
		query: "",
		// The empty query stands for the window whose address has no parameters at all, here the
		// overlay.
		open: ({ made }) => made.windowManager.showDictationPanel(),
		shows: ".mic",
	},
	{
		name: "overlay-menu",
		query: "",
		open: ({ made }) => made.windowManager.showDictationPanel(),
		shows: ".mic",
		act: `(async () => {
			const mic = document.querySelector(".mic");
			mic.matches = () => true; // it is reached by a key
			mic.focus();
			mic.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
			const menu = () => document.querySelector("[aria-haspopup=menu]");
			for (let turn = 0; turn < 100 && !menu(); turn++) await new Promise((next) => setTimeout(next, 20));
			menu()?.click();
			await new Promise((next) => setTimeout(next, 500)); // the window grows
		})()`,
	},
	{
		name: "preview",
		query: "transcription-preview=true",
		// Without shows, the picture waits for any text in the page, which is the sentence passed
		// here.
		open: ({ made }) => made.windowManager.showTranscriptionPreview("The plasterer can start on Tuesday"),
	},
	{
		name: "notePicker",
		query: "note-picker=true",
		open: ({ made }) => made.windowManager.showNotePickerWindow(),
	},
	{ name: "chat", ...chat, resized: size },
	{ name: "chat-narrow", ...chat, resized: { width: 1024, height: 640 } },
	{
		name: "chat-attach",
		...chat,
		resized: size,
		act: `(async () => {
			document.querySelector(".composer [aria-haspopup]").click();
			while (!document.querySelector(".attach-picker li")) await new Promise((next) => setTimeout(next, 50));
			document.querySelector(".attach-picker li button").click();
		})()`,
	},
	{ name: "popout", ...popout },
	{ name: "popout-call", ...liveCall, resized: { width: 420, height: 560 } },
	{ name: "popout-wide", ...liveCall, resized: { width: 760, height: 560 } },
	{ name: "popout-new", query: popout.query, open: ({ made }) => made.windowManager.showChatPopout() },
	{ name: "popout-small", ...popout, resized: { width: 340, height: 420 } },
	{ name: "wizard", ...wizard },
	{ name: "wizard-tiers", ...wizard, act: choose(0) },
	{ name: "wizard-route", ...wizard, act: choose(1) },
	{ name: "wizard-local", ...wizard, act: choose(1, 0) },
	{ name: "wizard-provider", ...wizard, act: choose(1, 1), resized: { width: 640, height: 520 } },
	{
		name: "notices-meeting",
		query: "meeting-notification=true",
		// The event is made up on the spot, with its start and end at the present moment, because
		// the notice takes one even for a call that no calendar knows.
		open: ({ made }) =>
			made.windowManager.showMeetingNotification({
				detectionId: "demo",
				source: "call",
				key: "call",
				title: "Call detected",
				body: "Record it into a note?",
				event: {
					id: "demo",
					calendar_id: "",
					summary: "Call",
					start_time: new Date().toISOString(),
					end_time: new Date().toISOString(),
					is_all_day: 0,
					status: "confirmed",
					hangout_link: null,
					conference_data: null,
					organizer_email: null,
					attendees_count: 0,
				},
			}),
	},
	{
		name: "notices-recording",
		query: "recording-notice=true",
		// Takes the id of the filled note, while the title is given separately and has to be kept
		// in step with it by hand.
		open: ({ made }, noteId) =>
			made.windowManager.showRecordingNotice({ noteId, noteTitle: "Kitchen refit, week 3", liveCall: true }),
	},
	{
		name: "notices-update",
		query: "update-notification=true",
		open: ({ made }) => made.windowManager.showUpdateNotification({ version: "1.1.0", forceUpdate: true }),
	},
	...ACTIVITY_SCENES,
	{ name: "widgets", query: "widgets=true", isGallery: true, size: { width: 1400, height: 1000 } },
	{ name: "pickers", query: "pickers=wide", isGallery: true, size: { width: 1400, height: 1000 } },
	{ name: "pickers-narrow", query: "pickers=narrow", isGallery: true, size: { width: 480, height: 1000 } },
	{
		name: "toasts",
		query: "toasts=true",
		isGallery: true,
		size,
		act: `(async () => {
			document.querySelector("main").style.display = "none";
			for (const name of ["Toast", "Success", "Error"])
				[...document.querySelectorAll("button")].find(({ textContent }) => textContent === name).click();
			await new Promise((next) => setTimeout(next, 400));
			// Their clocks wait under the pointer.
			for (const toast of document.querySelectorAll(".toast"))
				toast.dispatchEvent(new PointerEvent("pointerover", { bubbles: true }));
		})()`,
	},
	{
		name: "message",
		query: "",
		isBox: true,
		// Called once for each theme, because photographBox opens the box anew for both pictures.
		open: ({ shell }) => {
			// The promise is left alone on purpose: it settles when the box is answered, and that
			// happens through the Escape key after the picture is taken. Returning it would make
			// photographBox wait here before it gets that far. cancelId counts from 0 and so
			// points at "Quit".
			void shell.dialogs.message({
				message: "Some of your notes can't be read any more",
				detail: "Corvalen can make a new file of everything that still can.",
				buttons: ["Take over what can be read", "Quit"],
				cancelId: 1,
			});
		},
	},
	...FIRST_RUN_SCENES,
	...ACCOUNT_SCENES, // last: the application believes in a cloud from then on
];
