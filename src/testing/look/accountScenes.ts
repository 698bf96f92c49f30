/*
 * Describes the scenes that show account dialogs in the gallery, where the `account` query picks
 * the dialog. The two referral scenes share one `open`, which starts a small HTTP server, points
 * the application at it and supplies a token. The workspace and invite scenes need no more than
 * their query.
 */
import type { Scene } from "./scene.ts";

const dialog = { isGallery: true, size: { width: 640, height: 800 } };

/** A cloud that knows some friends. */
const referrals: Omit<Scene, "name"> = {
	...dialog,
	query: "account=referrals",
	// Uses nothing declared outside itself, and gets `node:http` from `process` rather than an
	// import, so it also works where only its source text is evaluated.
	open: async ({ made }) => {
		const { createServer } = process.getBuiltinModule("node:http");
		const friend = {
			email: "ben@example.com",
			name: "Ben",
			status: "pending",
			created_at: "",
			words_used: 840,
		};
		const sent = { recipientEmail: "clara@example.com", status: "opened", sentAt: new Date().toISOString() };
		const answers: Record<string, object> = {
			"/api/referrals/stats": {
				referralCode: "abc",
				referralLink: "https://corvalen.example/invite/abc",
				totalReferrals: 12,
				completedReferrals: 5,
				pendingReferrals: 7,
				referrals: [
					{ ...friend, id: "1" },
					{ ...friend, id: "2", name: null, email: "ana@example.com", status: "rewarded", words_used: 2500 },
				],
			},
			"/api/referrals/invites": {
				invites: [
					{ ...sent, id: "1" },
					{ ...sent, id: "2", recipientEmail: "dmitri@example.com", status: "failed" },
				],
			},
		};
		const cloud = createServer((request, response) => {
			// Paths are compared as a whole, query included; any other request gets an empty
			// object.
			response.end(JSON.stringify(answers[request.url ?? ""] ?? {}));
		}).unref();
		// Port 0 lets the system choose a free one, so the address can be read only once the
		// server listens.
		await new Promise<void>((resolve) => cloud.listen(0, "127.0.0.1", resolve));
		const address = cloud.address() as { port: number };
		process.env.CORVALEN_API_URL = `http://127.0.0.1:${address.port}`;
		// This and the changed environment variable last as long as the process does.
		made.tokenStore.get = () => "demo";
	},
	shows: ".signature",
};

export const ACCOUNT_SCENES: Scene[] = [
	{ ...referrals, name: "account-referrals" },
	{
		...referrals,
		name: "account-referrals-history",
		query: "account=referrals&history",
		act: `(async () => {
			document.querySelectorAll("[role=tab]")[1].click();
			await new Promise((next) => setTimeout(next, 1200));
		})()`,
	},
	{ ...dialog, name: "account-workspace", query: "account=create", shows: "form" },
	{ ...dialog, name: "account-invite", query: "account=invite", shows: "form .chip" },
];
