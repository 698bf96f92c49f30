import { debugLogger } from "#helpers/app/debugLogger.ts";
import { terminal } from "#helpers/app/terminal.ts";
import type { IPCHandlers } from "#helpers/ipc/ipcHandlers.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/**
 * Addresses of our own scheme, which a browser hands back to the application: a finished sign-in, an invitation,
 * the answer of an integration. What comes before the windows are open waits for them.
 */
export class DeepLinks {
	private waiting: (() => void)[] | null = [];

	constructor(
		private readonly protocol: string,
		private readonly slots: { windowManager?: WindowManager; ipcHandlers?: IPCHandlers },
	) {}

	isOurs(text: string): boolean {
		return text.startsWith(`${this.protocol}://`);
	}

	open(url: string): void {
		if (this.isOurs(url)) this.onceWindowsAreOpen(() => this._route(url));
	}
	openFirstOf(argv: readonly string[]): void {
		const url = argv.find((argument) => this.isOurs(argument));
		if (url) this.open(url);
	}

	/** Whoever opened a window before start-up does would get a second one. */
	onceWindowsAreOpen(act: () => void): void {
		if (this.waiting) this.waiting.push(act);
		else act();
	}
	windowsAreOpen(): void {
		const acts = this.waiting ?? [];
		this.waiting = null;
		for (const act of acts) act();
	}

	/** The first match wins; any other address of ours only brings an open control panel forward. */
	private _route(url: string): void {
		if (url.includes("/invitations/")) this._openInvitation(url);
		else if (url.includes("auth/callback")) this.handleSupabaseAuthCallback(url);
		else if (url.includes("/integrations/slack")) this.handleSlackOAuthCallback(url);
		else this._raisePanel();
	}
	private handleSupabaseAuthCallback(url: string): void {
		this._showPanel();
		this.slots.windowManager?.sendToControlPanel("supabase-auth-callback", url);
	}

	private _openInvitation(url: string): void {
		const token = /invitations\/([^/?#]+)/.exec(url)?.[1];
		if (!token) return;
		this._showPanel();
		this.slots.windowManager?.sendToControlPanel("workspace-invitation-token", token);
	}

	/** Of a failure only its name is written: the rest may contain what the browser brought. */
	private handleSlackOAuthCallback(url: string): void {
		this.slots.ipcHandlers?.completeSlackOAuth(url).catch((error: unknown) => {
			terminal.warn("[Slack] OAuth callback failed:", (error instanceof Error && error.name) || "unknown");
		});
		this._raisePanel();
	}

	private _raisePanel(): void {
		if (this.slots.windowManager?.controlPanelWindow) this._showPanel();
	}
	private _showPanel(): void {
		const { windowManager } = this.slots;
		if (windowManager)
			inBackground(debugLogger, "Opening the control panel", windowManager.createControlPanelWindow());
	}
}
