import { cancellable, Emitter } from "#shell/browser/emitter.ts";
import type { AppEvents, Remover, ShellApp, ShellImage } from "#types/shell.ts";
import type { DesktopEntries } from "./desktopEntries.ts";
import { InstanceLock } from "./instanceLock.ts";

const SLEEP_MS = 5000;

export interface AppFacts {
	packaged: boolean;
	defaultApp: boolean;
	genericExecutable: boolean;
	platform: NodeJS.Platform;
	version: string;
	appPath: string;
	resourcesPath: string | null;
	appDataPath: string;
	argv: string[];
}
export interface AppParts {
	/** Connects to the desktop and its services. Throws at once where there is none. */
	openDesktop(): Promise<unknown>;
	startBrowser(): Promise<void>;
	/** Ends the browser and the desktop's services in order. */
	end(): Promise<void>;
	/** Ends them when there is no time left to wait. */
	endNow(): void;
	/** False when one refused. */
	closeWindows(): Promise<boolean>;
	gpuInfo: ShellApp["gpuInfo"];
	entries: DesktopEntries;
	exitProcess(code: number): void;
	onFault(error: unknown): void;
}

export class App implements ShellApp {
	readonly packaged: boolean;
	readonly defaultApp: boolean;
	readonly genericExecutable: boolean;
	readonly platform: string;
	readonly version: string;
	readonly appPath: string;
	readonly resourcesPath: string | null;
	readonly appDataPath: string;
	dataPath: string;
	/** For the browser, which has not started yet. */
	readonly switches = new Map<string, string | undefined>();
	readonly events: Emitter<AppEvents>;
	private readonly lock: InstanceLock;
	private openingDesktop: Promise<unknown> | null = null;
	private starting: Promise<void> | null = null;
	private hasStarted = false;
	private isQuitting = false;

	constructor(
		private readonly facts: AppFacts,
		private readonly parts: AppParts,
	) {
		this.packaged = facts.packaged;
		this.defaultApp = facts.defaultApp;
		this.genericExecutable = facts.genericExecutable;
		this.platform = facts.platform;
		this.version = facts.version;
		this.appPath = facts.appPath;
		this.resourcesPath = facts.resourcesPath;
		this.appDataPath = facts.appDataPath;
		this.dataPath = facts.appDataPath;
		this.events = new Emitter(parts.onFault);
		this.lock = new InstanceLock(facts.platform, (argv) => this.events.emit("second-instance", argv));
	}

	/** The shell is a part of the application. */
	get shellVersion(): string {
		return this.version;
	}

	isReady(): boolean {
		return this.hasStarted;
	}
	whenDesktopReady(): Promise<unknown> {
		this.openingDesktop ??= this.parts.openDesktop();
		return this.openingDesktop;
	}
	whenReady(): Promise<void> {
		this.starting ??= this._start().catch((error: unknown) => {
			this.starting = null; // there may be room by now, or another folder
			throw error;
		});
		return this.starting;
	}
	private async _start(): Promise<void> {
		// Without a screen the first one throws, and no browser is started in vain.
		await Promise.all([this.whenDesktopReady(), this.parts.startBrowser()]);
		this.hasStarted = true;
		this._watchSleep();
	}

	appendSwitch(name: string, value?: string): void {
		this.switches.set(name, value);
	}
	setDesktopEntry(name: string): void {
		this.parts.entries.name = name;
	}
	setName(name: string): void {
		process.title = name;
	}
	// The next five exist on Windows or macOS alone; there is nothing to do for them elsewhere.
	setUserModelId(_id: string): void {}
	setDockIcon(_image: ShellImage): void {}
	showDock(): void {}
	hideDock(): void {}
	setAbout(_about: { name: string; version: string; iconPath: string }): void {}

	requestInstanceLock(): boolean {
		const hasLock = this.lock.take(this.dataPath, this.facts.argv);
		if (hasLock) process.once("exit", () => this.lock.release());
		return hasLock;
	}

	registerScheme(scheme: string, executable?: string, args: string[] = []): Promise<boolean> {
		return this.parts.entries.registerScheme(scheme, executable ? [executable, ...args] : null);
	}
	opensAtLogin(): boolean {
		return this.parts.entries.opensAtLogin();
	}
	setLogin({ open }: { open: boolean; hidden: true }): void {
		this.parts.entries.setLogin(open);
	}

	quit(): void {
		if (this.isQuitting) return;
		const request = cancellable();
		this.events.emit("before-quit", request);
		if (request.isPrevented) return;
		this.isQuitting = true;
		void this._closeAndExit();
	}

	/** A window that refuses to close keeps the application running. */
	private async _closeAndExit(): Promise<void> {
		if (!(await this.parts.closeWindows())) {
			this.isQuitting = false;
			return;
		}
		this.events.emit("quit");
		await this.parts.end().catch(this.parts.onFault);
		this.parts.exitProcess(0);
	}

	exit(code: number): void {
		this.parts.endNow();
		this.parts.exitProcess(code);
	}

	gpuInfo(): ReturnType<ShellApp["gpuInfo"]> {
		return this.parts.gpuInfo();
	}

	on<E extends keyof AppEvents>(event: E, listener: (...args: AppEvents[E]) => void): Remover {
		return this.events.on(event, listener);
	}

	/** While the machine sleeps, the calendar's clock goes on and the processor's stands still. Who sets it moves it as well. */
	private _watchSleep(): void {
		const lead = () => Date.now() - performance.now();
		let before = lead();
		setInterval(() => {
			const now = lead();
			if (Math.abs(now - before) > SLEEP_MS) this.events.emit("resume");
			before = now;
		}, SLEEP_MS).unref();
	}

	/** Like a program without a listener, one without windows ends by itself. */
	allWindowsClosed(): void {
		if (this.isQuitting) return;
		if (this.events.has("window-all-closed")) this.events.emit("window-all-closed");
		else this.quit();
	}
}
