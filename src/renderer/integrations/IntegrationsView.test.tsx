// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { INTEGRATIONS } from "#config/integrationManifest.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { IntegrationListItem, IntegrationOAuthResult, McpServerStatus } from "#types/integrations.ts";

// React expects this flag where `act` is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const unconnected = {
	displayName: "slack",
	connected: false,
	accountLabel: null,
	targetId: null,
	targetName: null,
	lastError: null,
	footerEnabled: true,
	recentTargets: [],
};
/**
 * Makes an answer for `integrationsList`. Slack gets the given fields on top of the unconnected
 * state, and the other services are marked as connected.
 */
const listed =
	(slack: Partial<IntegrationListItem>, secureStorageAvailable = true) =>
	async () => ({
		success: true as const,
		secureStorageAvailable,
		// "coming soon" counts more than an old connection
		items: INTEGRATIONS.map((entry) => ({
			...entry,
			...unconnected,
			...(entry.slug === "slack" ? slack : { connected: true }),
		})),
	});

let root: Root;
/**
 * The order matters: modules are forgotten, the bridge is put on the window, and only then is the
 * view imported, so its modules load anew and find the bridge of this test. The toast provider is
 * imported here as well, because one from before the reset would hold another context than the
 * view reads.
 */
async function open(members: Partial<AppBridge>) {
	vi.resetModules();
	Object.assign(window, { appBridge: standInBridge(members) });
	await import("#renderer/app/i18n.ts");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { default: IntegrationsView } = await import("./IntegrationsView.tsx");
	root = createRoot(document.body.appendChild(document.createElement("div")));
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<IntegrationsView />
			</ToastProvider>,
		),
	);
}
// Unmounting runs the clean-up of the effects while this test's bridge is still in place.
afterEach(async () => {
	await act(async () => root.unmount());
	document.body.replaceChildren();
});
/**
 * Buttons with only an icon are found by their label, the others by their exact text.
 */
const find = (name: string) =>
	[...document.querySelectorAll("button")].find(
		(button) => button.getAttribute("aria-label") === name || button.textContent === name,
	);
/**
 * The asynchronous `act` lets the promises behind a click settle and the view be drawn again
 * before the test goes on. A name that isn't found presses nothing.
 */
const press = (name: string) => act(async () => find(name)?.click());
const shown = () => document.body.textContent;

test("a sign-in waits for its own answer, says what went wrong, and ends with its dialog", async () => {
	let answer = (_result: IntegrationOAuthResult) => {};
	const integrationsOAuthCancel = vi.fn<AppBridge["integrationsOAuthCancel"]>(async () => ({
		success: true,
	}));
	await open({
		integrationsList: listed({}),
		integrationsOAuthStart: async () => ({ success: true }),
		onIntegrationsOAuthResult: (listener) => {
			// Holds the latest listener only. While the dialog is open that is the dialog's own,
			// and after closing it in mid-wait, the one it leaves behind.
			answer = listener;
			return () => {};
		},
		integrationsOAuthCancel,
	});
	// The other services came as connected, so a button here would mean that "coming soon" had
	// lost against the connection.
	expect(find("Disconnect")).toBeUndefined();
	await press("Connect");
	await press("Connect Slack");
	// An answer for another service must leave the dialog waiting.
	await act(async () => answer({ slug: "other", success: false, code: "declined" }));
	expect(find("Waiting for Slack…")).toBeDefined();
	await act(async () => answer({ slug: "slack", success: false, code: "no_pending_flow" }));
	expect(shown()).toContain("The Slack connection took too long. Try connecting again.");
	// A failure keeps the dialog open, and the cancelling goes out only when it closes.
	expect(integrationsOAuthCancel).not.toHaveBeenCalled();
	await press("Cancel");
	expect(integrationsOAuthCancel).toHaveBeenCalledWith("slack");
	// The second sign-in is given up while its answer is still due. Nothing is said about it until
	// that answer comes.
	for (const name of ["Connect", "Connect Slack", "Cancel"]) await press(name);
	expect(shown()).not.toContain("Nothing was saved.");
	// The same code as before now gives another text: after closing, the answer counts as
	// declined.
	await act(async () => answer({ slug: "slack", success: false, code: "no_pending_flow" }));
	expect(shown()).toContain("You cancelled the Slack connection. Nothing was saved.");
});

test("nobody is sent to the browser whose approval couldn't be kept", async () => {
	const integrationsOAuthStart = vi.fn<AppBridge["integrationsOAuthStart"]>();
	// The second argument says that there is no secure storage. `connect` looks at it before it
	// starts anything, so the browser isn't reached.
	await open({ integrationsList: listed({}, false), integrationsOAuthStart });
	await press("Connect");
	await press("Connect Slack");
	expect(shown()).toContain("Start a keyring such as gnome-keyring or KWallet");
	expect(integrationsOAuthStart).not.toHaveBeenCalled();
});

test("a connected card shows what the main process knows, whatever was pressed", async () => {
	// "gone" isn't among the targets below, so the card has to ask for a destination instead of
	// showing a stored one.
	await open({
		integrationsList: listed({ connected: true, targetId: "gone", lastError: "channel_not_found" }),
		integrationsListTargets: async () => ({
			success: true,
			truncated: false,
			targets: [{ id: "C1", name: "#kitchen", kind: "channel", isPrivate: false }],
		}),
		integrationsSetFooter: async () => ({ success: false, error: "disk full" }),
	});
	expect(shown()).toContain("Choose a destination");
	expect(shown()).toContain("Could not send to Slack.");
	const footer = document.querySelector<HTMLElement>("[role=switch]");
	await act(async () => footer?.click());
	// Pressing turned the switch off, but saving failed and the list still has `footerEnabled`
	// true, so it is on again.
	expect(footer?.getAttribute("aria-checked")).toBe("true");
});

test("the access key is shown on demand, and copied in full", async () => {
	// The status carries only the masked key and a masked snippet. The real ones come from calls
	// of their own.
	const status: McpServerStatus = {
		available: true,
		enabled: true,
		running: true,
		port: 8230,
		maskedKey: "tmk_local_••••abcd",
		hasKey: true,
		shimPath: null,
		configSnippet: "masked",
		secureStorageAvailable: true,
	};
	let tell = (_status: McpServerStatus) => {};
	const writeClipboard = vi.fn<AppBridge["writeClipboard"]>(async () => ({ success: true }));
	await open({
		integrationsList: listed({}),
		mcpServerGetStatus: async () => ({ success: true, ...status }),
		mcpServerGetKey: async () => ({ success: true, key: "tmk_local_real" }),
		mcpServerGetConfigSnippet: async () => ({ success: true, snippet: "with the real key" }),
		onMcpServerStatusChanged: (listener) => {
			tell = listener;
			return () => {};
		},
		writeClipboard,
	});
	expect(shown()).toContain("Running on port 8230");
	await press("Copy configuration");
	// The status has "masked" as its snippet, so this text can only have come from
	// `mcpServerGetConfigSnippet`.
	expect(writeClipboard).toHaveBeenCalledWith("with the real key");
	await press("Show key");
	expect(shown()).toContain("tmk_local_real");
	// The server stops while the key is in view. The key has to vanish although `hasKey` is still
	// true.
	await act(async () => tell({ ...status, running: false, port: null }));
	expect(shown()).not.toContain("tmk_local_real");
	expect(shown()).toContain("Stopped");
	// Without secure storage the switch can't be used, and the part with the access key is gone.
	await act(async () => tell({ ...status, enabled: false, secureStorageAvailable: false }));
	expect(shown()).toContain("Install a keyring");
	expect(document.querySelector<HTMLButtonElement>(".mcp [role=switch]")?.disabled).toBe(true);
	expect(shown()).not.toContain("Access key");
});
