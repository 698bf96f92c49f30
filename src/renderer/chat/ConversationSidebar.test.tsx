// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
Object.defineProperty(HTMLElement.prototype, "clientHeight", { value: 500 }); // rows out of sight aren't drawn

test("a chat that stays open overnight calls its conversations yesterday's", async () => {
	vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: new Date(2026, 5, 10, 22) });
	const updated_at = new Date().toISOString();
	const getAgentConversationsWithPreview = async (_limit: number, _offset: number, isArchived: boolean) =>
		isArchived ? [] : [{ id: 1, title: "Tiles", updated_at }];
	Object.assign(window, { appBridge: standInBridge({ getAgentConversationsWithPreview } as never) });
	await import("#renderer/app/i18n.ts");
	const { ConversationSidebar } = await import("./ConversationSidebar.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const none = () => {};
	const actions = {
		onSelectConversation: none,
		onNewChat: none,
		onOpenSearch: none,
		onArchive: none,
		onDelete: none,
	};
	await act(async () =>
		root.render(<ConversationSidebar activeConversationId={1} refreshKey={0} {...actions} />),
	);
	expect(document.body.textContent).toContain("Today");
	act(() => void vi.advanceTimersByTime(10 * 3_600_000));
	expect(document.body.textContent).toContain("Yesterday");
	await act(async () => root.unmount());
	vi.useRealTimers();
});
