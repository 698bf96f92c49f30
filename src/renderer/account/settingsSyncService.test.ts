// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

/**
 * What the pretended cloud answers to a pull. Tests put in another object to play a change made on
 * another computer; null settings stand for an account that has stored none.
 */
let account: { settings: Record<string, unknown> | null; error?: string };
/**
 * The beforeEach doesn't reset this, so a test that sets it has to put it back.
 */
let isGone = false;
let pulls = 0;
const pushed: Record<string, unknown>[] = [];
/** Where the icon was put. */
const corners: string[] = [];
/**
 * Decides the answer to the next push. A successful one is recorded in pushed but not written to
 * account, so a test that wants the cloud to hold it copies it over.
 */
let pushes: () => { success: true; updatedAt: string } | { success: false; error: string; code?: string };

vi.mock("./authProvider.ts", () => ({
	getSession: async () => ({ access_token: "token" }),
	isAccountGone: async () => isGone,
	signOutAccount: async () => {},
}));
// The restart does nothing here; tests play it by opening another window themselves.
vi.mock("./startWindowsAnew.ts", () => ({ startWindowsAnew: () => {} }));

beforeEach(() => {
	vi.useFakeTimers();
	localStorage.clear();
	localStorage.setItem("theme", "light");
	pushed.length = 0;
	corners.length = 0;
	pulls = 0;
	account = { settings: null };
	pushes = () => ({ success: true, updatedAt: "now" });
	let last: Promise<unknown> = Promise.resolve();
	// Stands in for the browser's locks with one queue, whatever the name. Passing work twice lets
	// the next one run even if the one before has failed.
	const request = (_name: string, work: () => Promise<unknown>) => (last = last.then(work, work));
	// Configurable, since this runs before each test and could not define the property a second
	// time otherwise.
	Object.defineProperty(navigator, "locks", { value: { request }, configurable: true });
});
afterEach(() => {
	vi.useRealTimers();
});

/** A window of this person. The one before is gone. */
async function open(id = "ada") {
	// A push or pull the former window was waiting for must not fire any more, just as if it had
	// been closed. The storage stays, and that is what the new window starts from.
	vi.clearAllTimers();
	const { getSettings, initializeSettings } = await openTestWindow({
		syncPullSettings: async () => {
			pulls++;
			// Spreading null adds nothing, so an account without settings has no updatedAt either.
			return { ...account, ...(account.settings && { updatedAt: "before" }) };
		},
		syncPushSettings: async (settings) => {
			const answer = pushes();
			if (answer.success) pushed.push(settings);
			return answer;
		},
		notifyPanelStartPositionChanged: (corner) => void corners.push(corner),
	});
	const { useAccountState } = await import("./accountState.ts");
	const { settingsSyncService } = await import("./settingsSyncService.ts");
	const { neighbours } = await import("#renderer/settings/neighbours.ts");
	// The service and the signed-in user are in place before the settings are initialized, so the
	// window starts with both known.
	neighbours.accountBackup = settingsSyncService;
	useAccountState.setState({ isLoaded: true, user: { id } });
	await initializeSettings();
	return { getSettings, service: settingsSyncService };
}

test("a burst of changes is one push with the last values, and no key", async () => {
	account.settings = { theme: "dark" };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	await vi.advanceTimersByTimeAsync(5000);
	// The first pull is followed by a push of its own. The five seconds let it go out, and
	// emptying the list leaves just what the changes below cause.
	pushed.length = 0;
	getSettings().setOpenaiApiKey("sk-secret");
	for (const days of [1, 2, 3, 4, 5]) {
		getSettings().setAudioRetentionDays(days);
		await vi.advanceTimersByTimeAsync(1000);
	}
	expect(pushed).toEqual([]);
	// The last change is one second old here, and nothing has left yet. One more second brings the
	// push, so the wait counts from the last change and not from the first.
	await vi.advanceTimersByTimeAsync(1000);
	expect(pushed).toHaveLength(1);
	// The theme comes from the account and advancedMode was never touched here: a push carries the
	// settings as a whole, not just what has changed.
	expect(pushed[0]).toMatchObject({ theme: "dark", audioRetentionDays: 5, advancedMode: true });
	expect(JSON.stringify(pushed)).not.toContain("sk-secret");
});

test("a change that never left this computer wins over the account, and follows", async () => {
	account.settings = { theme: "light", overlaySize: "large" };
	const first = await open();
	await first.service.pullFromCloud();
	// Written past the settings, so no running service hears of it. The next window can find it
	// just by comparing the storage with what was last agreed on.
	localStorage.setItem("theme", "dark"); // and then it was closed
	const { getSettings, service } = await open();
	expect(await service.pullFromCloud()).toEqual({ success: true, pulled: true });
	await vi.advanceTimersByTimeAsync(2000);
	// The theme differs from the agreed "light" and wins; overlaySize was not changed here and
	// keeps the account's value.
	expect(getSettings()).toMatchObject({ theme: "dark", overlaySize: "large" });
	expect(pushed.at(-1)).toMatchObject({ theme: "dark", overlaySize: "large" });
});

test("a push keeps what another computer has changed since the last look", async () => {
	account.settings = { theme: "light", customDictionary: ["Ada"] };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	await vi.advanceTimersByTimeAsync(5000);
	// Starts from what was last pushed, so the theme and the second word are the only differences,
	// as if another computer had made them.
	account.settings = { ...pushed.at(-1), theme: "dark", customDictionary: ["Ada", "Byron"] };
	// Touches a setting the other side has left alone, so both changes have to survive. No pull is
	// asked for here: the push itself has to take in the account's news.
	getSettings().setAdvancedMode(false);
	await vi.advanceTimersByTimeAsync(2000);
	const merged = { theme: "dark", customDictionary: ["Ada", "Byron"], advancedMode: false };
	expect(pushed.at(-1)).toMatchObject(merged);
	expect(getSettings()).toMatchObject(merged);
});

test("two computers that learn a word in the same moment keep both", async () => {
	account.settings = { customDictionary: [] };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	await vi.advanceTimersByTimeAsync(5000);
	// The first push is refused while the account gains a word, and the function replaces itself
	// so that the second succeeds. The service has to read again, merge and push once more by
	// itself.
	pushes = () => {
		account.settings = { customDictionary: ["Byron"] };
		pushes = () => ({ success: true, updatedAt: "later" });
		return { success: false, error: "Another computer was faster", code: "CHANGED_ELSEWHERE" };
	};
	getSettings().setCustomDictionary(["Ada"]);
	await vi.advanceTimersByTimeAsync(2000);
	// Words from here stand first, those of the account follow.
	expect(pushed.at(-1)).toMatchObject({ customDictionary: ["Ada", "Byron"] });
	expect(getSettings().customDictionary).toEqual(["Ada", "Byron"]);
});

test("an answer that leaves the settings out for once takes nothing from other computers", async () => {
	account.settings = { theme: "light" };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	await vi.advanceTimersByTimeAsync(5000);
	const stored = pushed.at(-1);
	// One answer without settings, between two that have them. If it were taken for an emptied
	// account, the old "light" could pass for a choice made here and win over the "dark" that
	// follows.
	account.settings = null;
	await service.pullFromCloud();
	account.settings = { ...stored, theme: "dark" };
	await vi.advanceTimersByTimeAsync(5000);
	expect([getSettings().theme, pushed.at(-1)?.theme]).toEqual(["dark", "dark"]);
});

test("nothing changes by itself while somebody speaks: their key has to end what it began", async () => {
	account.settings = { dictationDestination: "note" };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	const { useRunningRecordings } = await import("#renderer/windows/runningRecordings.ts");
	// The true replaces the whole state, which is a list, rather than merging into it.
	useRunningRecordings.setState(
		[{ id: 1, noteId: null, by: "overlay", isConversation: false, startedAt: 0 }],
		true,
	);
	account.settings = { dictationDestination: "paste" };
	await vi.advanceTimersByTimeAsync(300_000);
	// The five minutes are long enough for a look at the account, as the end of this test shows:
	// with the recording over, the same time brings "paste".
	expect(getSettings().dictationDestination).toBe("note");
	useRunningRecordings.setState([], true);
	await vi.advanceTimersByTimeAsync(300_000);
	expect(getSettings().dictationDestination).toBe("paste");
});

test("an account that was deleted elsewhere gets no settings again", async () => {
	account.settings = { theme: "dark" };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	await vi.advanceTimersByTimeAsync(5000);
	pushed.length = 0;
	// Null settings alone would look like a new account, which is given everything, so the service
	// has to ask whether the account still exists.
	isGone = true;
	account.settings = null;
	getSettings().setTheme("light");
	await vi.advanceTimersByTimeAsync(600_000);
	expect(pushed).toEqual([]);
	isGone = false;
});

test("whoever has switched it off is left alone", async () => {
	// Set before the window opens, so the service finds it switched off from the start.
	localStorage.setItem("cloudBackupEnabled", "false");
	account.settings = { theme: "dark" };
	const { getSettings, service } = await open();
	await service.pullForLogin();
	getSettings().setAdvancedMode(false);
	await vi.advanceTimersByTimeAsync(600_000);
	expect([getSettings().theme, getSettings().cloudBackupEnabled]).toEqual(["light", false]);
	// Neither the pull at login nor the change nor ten minutes of waiting may reach the cloud, not
	// even to read.
	expect([pulls, pushed]).toEqual([0, []]);
});

test("nothing is pushed before the account has said what it holds", async () => {
	account = { settings: null, error: "offline" };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	getSettings().setTheme("auto");
	await vi.advanceTimersByTimeAsync(5000);
	expect(pushed).toEqual([]);
	// The change is still waiting, and whoever asks for it to be sent has to hear that it was not.
	expect((await service.pushWaiting()).success).toBe(false);
	account = { settings: null };
	// Nobody pulls or changes anything now: the service has to try again on its own within five
	// minutes.
	await vi.advanceTimersByTimeAsync(300_000);
	expect(pushed).toMatchObject([{ theme: "auto" }]); // a new account gets all of them
	expect((await service.pushWaiting()).success).toBe(true);
});

test("words that were learned before there was an account join those of the other computer", async () => {
	// There is no agreement for this storage yet. Single values then give way to the account, as
	// the theme does below, but lists are joined.
	localStorage.setItem("customDictionary", '["Byron"]');
	account.settings = { theme: "dark", customDictionary: ["Ada"] };
	const { getSettings, service } = await open();
	await service.pullFromCloud();
	await vi.advanceTimersByTimeAsync(2000);
	expect(getSettings()).toMatchObject({ theme: "dark", customDictionary: ["Byron", "Ada"] });
	expect(pushed.at(-1)).toMatchObject({ customDictionary: ["Byron", "Ada"] });
});

/** In a window that shows somebody else's settings: it starts anew. */
async function signIn(id: string) {
	// The first window still starts from the former person's storage, and its pull hands that
	// over. The second one shows the result, as the restart would.
	const former = await open(id);
	await former.service.pullFromCloud();
	const next = await open(id);
	await next.service.pullFromCloud();
	return next;
}
test("the next person gets nothing of the former one's, who finds everything again", async () => {
	account.settings = { theme: "light", customDictionary: ["Ada"] };
	const first = await open();
	await first.service.pullFromCloud();
	const own = {
		theme: "dark",
		customDictionary: '["Byron","Ada"]',
		noteFilesPath: "/home/ada",
		speechServerLeft: "{}",
	};
	// The skipped question is kept out of own because it stays in the storage when its owner
	// leaves, while the check further down expects all keys of own to be gone.
	Object.assign(localStorage, { ...own, languageModelSkipped: "true" }); // none of it has reached the account

	account.settings = null;
	const bobs = await signIn("bob");
	expect(Object.keys(own).filter((key) => localStorage.getItem(key))).toEqual([]);
	bobs.getSettings().setAdvancedMode(false);
	await vi.advanceTimersByTimeAsync(2000);
	// Anything left over from the first person would show here as a dark theme, a word in the list
	// or a path.
	expect(pushed.at(-1)).toMatchObject({ theme: "light", customDictionary: [], noteFilesPath: "" });

	// It was never cleared for the second person, so it is removed by hand; finding it again below
	// then proves that it came back with its owner.
	localStorage.removeItem("languageModelSkipped");
	// The account has gained a word during the absence but still holds the old theme. What was put
	// aside includes the last agreement, so "dark" still counts as a change made here and wins,
	// while the lists are merged.
	account.settings = { theme: "light", customDictionary: ["Ada", "Lovelace"] };
	const again = await signIn("ada");
	await vi.advanceTimersByTimeAsync(2000);
	const all = { theme: "dark", customDictionary: ["Byron", "Ada", "Lovelace"] };
	expect(again.getSettings()).toMatchObject({ ...all, noteFilesPath: "/home/ada" });
	expect([localStorage.languageModelSkipped, localStorage.speechServerLeft]).toEqual(["true", "{}"]);
	expect(pushed.at(-1)).toMatchObject(all);
});

test("whoever signs out leaves a storage that is whole, or its copy would bring their settings back", async () => {
	await open();
	Object.assign(localStorage, {
		isWholeStorage: "true",
		noteFilesPath: "/home/ada",
		"summaries.asked": "[1]",
	});
	const { leaveAccount } = await import("./leaveAccount.ts");
	await leaveAccount();
	const stored = ["isWholeStorage", "noteFilesPath", "summaries.asked"].map((key) =>
		localStorage.getItem(key),
	);
	// The mark of a whole storage has to survive signing out, while the setting and the list of
	// what was asked go.
	expect(stored).toEqual(["true", null, null]);
});

test("the icon leaves the corner where somebody had it with them, and is there again when they return", async () => {
	const first = await open();
	await first.service.pullFromCloud();
	first.getSettings().setPanelStartPosition("bottom-left");
	await signIn("bob");
	await signIn("ada");
	// The first is the person's own choice, the second the default as they leave. The third is the
	// default again as the second person is put aside, and the last is the corner restored on
	// return.
	expect(corners).toEqual(["bottom-left", "bottom-right", "bottom-right", "bottom-left"]);
});
