// @vitest-environment happy-dom
import { act, type ReactNode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { ReferralInvite, ReferralStats } from "#types/account.ts";

// React expects this flag wherever act() is used; without it, it warns that the environment
// doesn't support act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
beforeEach(() => {
	// Stores and flags live at module level, so each test has to import its modules afresh, or it
	// would begin with the state that the last one left.
	vi.resetModules();
	localStorage.clear();
});
afterEach(async () => {
	// Every test must therefore have set a root, even one that draws nothing.
	await act(async () => root.unmount());
	document.body.replaceChildren();
	vi.useRealTimers();
});
/** The dialogs are loaded after the bridge that they ask. */
async function open(draw: () => Promise<ReactNode>, members: Partial<AppBridge> = {}) {
	// This has to come before the imports below: accountState.ts, for one, reads the build
	// settings from the bridge while it loads.
	Object.assign(window, { appBridge: standInBridge(members) });
	await import("#renderer/app/i18n.ts");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const dialog = await draw();
	root = createRoot(document.body.appendChild(document.createElement("div")));
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				{dialog}
			</ToastProvider>,
		),
	);
}
/**
 * The name must be the whole label or the whole text, so "Send" doesn't find "Send invite".
 */
const find = (name: string) =>
	[...document.querySelectorAll("button")].find(
		(button) => button.getAttribute("aria-label") === name || button.textContent === name,
	);
/**
 * A button that isn't there is passed over in silence; only the expectation after it can tell.
 */
const press = (name: string) => act(async () => find(name)?.click());
const shows = (text: string) => document.body.textContent.includes(text);
const type = (text: string) =>
	act(async () => {
		const field = document.querySelector<HTMLInputElement>("input:not([readonly])")!;
		// React puts its own value property on the field to notice changes. Setting the text
		// through the prototype goes round it, so that the input event counts as a change.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, text);
		field.dispatchEvent(new Event("input", { bubbles: true }));
	});

test("invitations: only real addresses are sent, a refusal is no success, and the list follows", async () => {
	const friend = { id: "1", email: "ben@example.com", created_at: "" };
	const stats: ReferralStats = {
		referralCode: "abc",
		referralLink: "https://example.com/abc",
		totalReferrals: 2,
		completedReferrals: 1,
		pendingReferrals: 1,
		referrals: [
			{ ...friend, name: "Ben", status: "completed", words_used: 2500 },
			{ ...friend, id: "2", name: null, status: "rewarded", words_used: 2500 },
		],
	};
	const invites: ReferralInvite[] = [];
	// The refused address returns before the push, so that only one invitation can be in the list
	// at the end.
	const sendReferralInvite = vi.fn<AppBridge["sendReferralInvite"]>(async (recipientEmail) => {
		if (recipientEmail === "no@example.com") return { success: false, error: "disabled" };
		// 10:00 UTC is still May 4 from UTC-10 to UTC+13, so the date expected below hardly
		// depends on where the test runs. The cast lets in a status that the type doesn't know.
		invites.push({ id: "1", recipientEmail, status: "unknown" as "sent", sentAt: "2020-05-04T10:00:00Z" });
		return { success: true };
	});
	// The one rejection is used up by the opening; "Try Again" then gets the stats.
	const answers = vi.fn<AppBridge["getReferralStats"]>().mockRejectedValueOnce(new Error("offline"));
	answers.mockResolvedValue(stats);
	await open(
		async () => {
			const { ReferralModal } = await import("./referrals/ReferralModal.tsx");
			return <ReferralModal open onOpenChange={() => {}} />;
		},
		{
			getReferralStats: answers,
			// A copy for each ask: the dialog never holds the array that grows here.
			getReferralInvites: async () => ({ invites: [...invites] }),
			sendReferralInvite,
		},
	);
	expect(shows("Unable to load referral stats. Please try again later.")).toBe(true);
	await press("Try Again");
	expect(find("Send")?.disabled).toBe(true);
	for (const [address, answer] of [
		["clara@example", "Invalid Email"],
		["no@example.com", "Send Failed"],
		["clara@example.com", "Invite Sent!"],
	] as const) {
		await type(address);
		await press("Send");
		expect(shows(answer)).toBe(true);
	}
	// Three addresses were typed, but two calls arrived: "clara@example" was stopped in the
	// dialog.
	expect(sendReferralInvite.mock.calls).toEqual([["no@example.com"], ["clara@example.com"]]);
	await press("Past invites (1)");
	// 2500 words used are expected as "2,000 / 2,000": the display ends at the goal. Filtering for
	// what is missing lets a failure name the absent texts.
	const expected = ["2,000 / 2,000", "ben@example.com", "Completed", "May 4, 2020", "Sent"];
	expect(expected.filter((text) => !shows(text))).toEqual([]);
});

test("a code is heard once by itself, and never twice at the same time", async () => {
	// Only these two are faked; the imports in open() still need the real event loop.
	vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
	// Counts what has begun and not been stopped; the calls of play count every beginning.
	let sounding = 0;
	const play = vi.fn<() => { stop(): void }>(() => {
		sounding++;
		return { stop: () => sounding-- };
	});
	await open(async () => {
		const { AudioSignatureCard } = await import("./referrals/AudioSignatureCard.tsx");
		return <AudioSignatureCard code="abc" play={play} />;
	});
	await act(async () => vi.advanceTimersByTime(200));
	expect([play.mock.calls.length, sounding]).toEqual([1, 1]);
	await press("Stop");
	expect(sounding).toBe(0);
	// The element is kept, since its name may change after the first click and find() would then
	// miss it.
	const button = find("Play signal");
	await act(async () => {
		button?.click();
		button?.click();
	});
	// One start by itself and two by the clicks make 3. Only 1 still sounds, so the second click's
	// start has stopped the first one's.
	expect([play.mock.calls.length, sounding]).toEqual([3, 1]);
	await act(async () => vi.advanceTimersByTime(3000));
	expect([sounding, find("Play signal") !== undefined]).toEqual([0, true]);
});

test("an invitation to a workspace goes out in lower case, and the next one begins empty", async () => {
	// Only the first call fails. Later ones return undefined, which passes for success.
	const send = vi
		.fn<(id: string, invitation: object) => Promise<void>>()
		.mockRejectedValueOnce(new Error("Full"));
	const team = { id: "t", name: "Design", workspace_id: "w", slug: "", description: null };
	const apis = {
		invitationsApi: { send },
		teamsApi: { list: async () => [{ ...team, created_at: "", updated_at: "" }] },
	};
	const onOpenChange = vi.fn<(isOpen: boolean) => void>();
	await open(async () => {
		const { InviteMemberDialog } = await import("./workspaces/InviteMemberDialog.tsx");
		return (
			<InviteMemberDialog {...{ open: true, onOpenChange, apis }} workspaceId="w" workspaceName="Sales" />
		);
	});
	await type("Ada@Example.com");
	await press("Admin");
	await press("Design");
	await press("Send invite");
	// A refusal leaves the dialog open: nobody was told to close it.
	expect([shows("Couldn't send invitation"), shows("Full"), onOpenChange.mock.calls]).toEqual([
		true,
		true,
		[],
	]);
	// Nothing is typed or chosen again, so what is sent now shows that the entries outlived the
	// refusal.
	await press("Send invite");
	expect(send.mock.lastCall).toEqual(["w", { email: "ada@example.com", role: "admin", team_ids: ["t"] }]);
	// The message keeps the spelling that was typed; only the request is in lower case.
	expect([shows("We sent an invitation to Ada@Example.com."), onOpenChange.mock.calls]).toEqual([
		true,
		[[false]],
	]);
});

test("without a cloud no workspace is created, and the reason is told", async () => {
	await open(async () => {
		const { CreateWorkspaceDialog } = await import("./workspaces/CreateWorkspaceDialog.tsx");
		return <CreateWorkspaceDialog open onOpenChange={() => {}} />;
	});
	// Two spaces are no name. The next type() replaces them, it doesn't add to them.
	await type("  ");
	expect(find("Create workspace")?.disabled).toBe(true);
	await type("Sales");
	await press("Create workspace");
	// This is the text with which cloudApi.ts rejects every request.
	expect(shows("Local-only mode active: Cloud requests are disabled")).toBe(true);
});

test("nobody asks for workspaces while there are none", async () => {
	const { useWorkspace } = await import("./workspaces/workspaceStore.ts");
	const Shown = () => {
		const { workspaces, role, loaded } = useWorkspace();
		return <p>{JSON.stringify([workspaces, role, loaded])}</p>;
	};
	await open(async () => <Shown />);
	// A refresh sets loaded even when it fails, as the next test shows, so false means that none
	// has finished.
	expect(shows("[[],null,false]")).toBe(true);
});

test("a workspace that is gone is no longer the active one; ids stay within their path", async () => {
	// Stored before the store is made, which begins with this id as the active one.
	localStorage.setItem("activeWorkspaceId", "old");
	const { createWorkspaceApis } = await import("./workspaces/workspaceApis.ts");
	const { createWorkspaceStore } = await import("./workspaces/workspaceStore.ts");
	const ask = vi.fn<(path: string) => Promise<unknown>>().mockRejectedValueOnce(new Error("offline"));
	ask.mockResolvedValue({ data: [{ id: "a/../b", name: "Sales" }] });
	// One mock stands behind all four, so its count covers every request, whatever the method.
	const cloud = { cloudGet: ask, cloudPost: ask, cloudUpdate: ask, cloudDelete: ask } as never;
	const store = createWorkspaceStore(createWorkspaceApis(cloud)).getState;
	// Nothing is drawn here, but afterEach unmounts a root.
	root = createRoot(document.createElement("div"));
	await store().refresh();
	// A failed request says nothing about which workspaces exist, so the old choice must survive
	// it.
	expect(store()).toMatchObject({ loaded: true, activeWorkspaceId: "old" });
	// Two refreshes at once share one request: the failed one and this one make the 2 calls
	// counted below.
	await Promise.all([store().refresh(), store().refresh()]);
	expect([store().activeWorkspaceId, localStorage.getItem("activeWorkspaceId")]).toEqual([null, null]);
	expect(ask).toHaveBeenCalledTimes(2);
	store().setActiveWorkspaceId("a/../b");
	expect(store().current()?.name).toBe("Sales");
	await store().refreshTeams("a/../b");
	// Each slash of the id becomes %2F. Left as it is, "a/../b" would resolve to
	// /api/workspaces/b/teams, another workspace's address.
	expect(ask).toHaveBeenLastCalledWith("/api/workspaces/a%2F..%2Fb/teams", undefined);
});
