// @vitest-environment happy-dom
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { LiveCallSession } from "#types/liveCall.ts";

// The bridge has to be on the window before the modules below are evaluated. Static imports would
// run ahead of this assignment, so these are loaded dynamically.
Object.assign(window, { appBridge: standInBridge({}) });
await import("#renderer/app/i18n.ts");
const { LiveCallNotice } = await import("./LiveCallNotice.tsx");
const { LiveTranscriptStrip } = await import("./LiveTranscriptStrip.tsx");

test.each([
	["transcribing", true],
	["finishing", false],
	["ended", false],
] as const)("the red dot beside a call that is %s: %s", (status, isRed) => {
	// A call that is finishing is still active here, so its missing dot shows that the status
	// decides and not active.
	const meta = { active: status !== "ended", sessionId: "now", status, startedAt: 0 } as LiveCallSession;
	const notice = <LiveCallNotice meta={meta} noteTitle="Plan" onAsk={() => {}} asked={false} />;
	const snapshot = { revision: 1, meta, segments: [] };
	const strip = <LiveTranscriptStrip snapshot={snapshot} expanded={false} onToggle={() => {}} />;
	// Static markup runs no effects; what counts is the class in the first render.
	const hasRedDot = [notice, strip].map((shown) => /dot-recording/.test(renderToStaticMarkup(shown)));
	expect(hasRedDot).toEqual([isRed, isRed]);
});
