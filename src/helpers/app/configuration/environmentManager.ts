import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { normalizeUiLanguage, type UiLanguage } from "#locales/uiLanguages.ts";
import type { Failure } from "#types/result.ts";
import type { ShellApp } from "#types/shell.ts";
import { WINDOW_BUILD_PREFIX } from "#utils/app/releaseChannel.ts";
import {
	FORMER_CLEANUP_KEY,
	isSecretVariable,
	SECRET_VARIABLES,
	type SecretVariable,
} from "#utils/app/secretVariables.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { canBeWritten, formatEnvFile, LOG_LEVEL_VARIABLE, loadEnvFile, readEnvFile } from "./envFile.ts";
import {
	ENVIRONMENT_SETTINGS,
	PERSISTED_KEYS,
	type PersistedKey,
	type SaveResult,
	SERVICE_ADDRESSES,
	type Setting,
	type SettingMethods,
} from "./environmentKeys.ts";
import { replaceFile } from "./replaceFile.ts";
import { readRuntimeEnv } from "./runtimeEnv.ts";
import type { SecretCrypto } from "./secretCrypto.ts";

export type AppFolders = Pick<ShellApp, "dataPath" | "appPath" | "resourcesPath">;

/** Loading again would undo what was changed since and isn't in the file yet. */
const loadedEnvironments = new WeakSet<NodeJS.ProcessEnv>();

/** Between two looks at a keychain that was closed when a key was typed. One that hangs holds everything up for two seconds. */
const HIDE_MS = 60_000;

/** Declares the methods that the end of this file makes from the settings table. */
const WithSettingMethods = class {} as unknown as new () => SettingMethods;

/**
 * The configuration of the main process. The process environment is its one live copy; a save changes it at once,
 * then the encrypted file of a secret or the data folder's `.env`, and answers whether that worked.
 */
export class EnvironmentManager extends WithSettingMethods {
	private readonly envPath: string;
	private readonly secretFolder: string;
	private readonly sentinel: string;
	/** Secrets have left the `.env` file. That stays true when a reset removes the sentinel. */
	private isMigrated = false;
	/** Secrets that lie encrypted while the keychain is locked. They are read once it is open. */
	private readonly unread = new Set<SecretVariable>();
	/** While keys lie readable in the `.env` file. */
	private hiding: NodeJS.Timeout | undefined;

	constructor(
		folders: AppFolders,
		private readonly secrets: Pick<SecretCrypto, "isAvailable" | "encrypt" | "decrypt">,
		private readonly env: NodeJS.ProcessEnv = process.env,
		private readonly log: Log = debugLogger,
	) {
		super();
		this.envPath = join(folders.dataPath, ".env");
		this.secretFolder = join(folders.dataPath, "secure-keys");
		this.sentinel = join(this.secretFolder, ".migrated");
		if (loadedEnvironments.has(env)) return;
		loadedEnvironments.add(env);
		this._load(folders);
	}

	/** Once, before child processes and windows start. */
	async init(): Promise<void> {
		// What someone typed into the file is newer than the encrypted copy.
		const typed = SECRET_VARIABLES.filter((name) => readEnvFile(this.envPath).get(name));
		if (!existsSync(this.sentinel)) this._migrateToSecureStorage();
		else if (typed.length > 0 && this.secrets.isAvailable()) {
			for (const name of typed) rmSync(this._secretFile(name), { force: true });
			this._rewriteOrLog();
		}
		this.isMigrated = existsSync(this.sentinel);
		for (const name of SECRET_VARIABLES) if (!typed.includes(name)) this._loadSecretKey(name);
	}

	async saveAllKeysToEnvFile(): Promise<{ success: true; path: string }> {
		this._writeEnvFileAtomic();
		return { success: true, path: this.envPath };
	}

	/** Plain settings too: they would be in the next `.env` file again. */
	forgetEverything(): void {
		rmSync(this.envPath, { force: true });
		for (const name of [...PERSISTED_KEYS, FORMER_CLEANUP_KEY])
			if (!SERVICE_ADDRESSES.has(name)) delete this.env[name];
	}

	getUiLanguage(): UiLanguage {
		return normalizeUiLanguage(this._getKey("UI_LANGUAGE"));
	}
	saveUiLanguage(value: string): SaveResult & { language: UiLanguage } {
		const language = normalizeUiLanguage(value);
		return { ...this.saveAndWrite("UI_LANGUAGE", language), language };
	}

	/** What start-up reads to warm up local engines. Writes the file only when something has changed. */
	syncStartupEnv(setVars: Readonly<Record<string, string>>, clearVars: readonly string[] = []): void {
		const isNew = ([name, value]: [string, string]) => this.env[name] !== value;
		const changed = Object.fromEntries(Object.entries(setVars).filter(isNew));
		const outdated = clearVars.filter((name) => this.env[name]);
		Object.assign(this.env, changed);
		for (const name of outdated) delete this.env[name];
		if (Object.keys(changed).length === 0 && outdated.length === 0) return;
		this.log.debug("Synced startup env vars", { set: Object.keys(setVars), cleared: clearVars });
		this._rewriteOrLog();
	}

	getSetting<T>({ variable, read }: Setting<T>): T {
		return read(this._getKey(variable));
	}
	saveSetting<T>({ variable, former, isWrittenAtOnce, write }: Setting<T>, value: T): SaveResult {
		// The file would bring the former name's value back.
		const isInFile = former !== undefined && readEnvFile(this.envPath).has(former);
		const saved =
			isWrittenAtOnce || isInFile
				? this.saveAndWrite(variable, write(value))
				: this._saveKey(variable, write(value));
		if (former && saved.success) delete this.env[former];
		return saved;
	}

	_getKey(name: string): string {
		if (isSecretVariable(name) && this.unread.has(name) && this.secrets.isAvailable())
			this._loadSecretKey(name);
		return this.env[name] || "";
	}

	_saveKey(name: PersistedKey, value: string): SaveResult {
		if (!canBeWritten(value)) return { success: false, error: "A setting can't hold a line break" };
		if (value) this.env[name] = value;
		else delete this.env[name];
		if (!isSecretVariable(name)) return { success: true };
		this.unread.delete(name);
		const label = { failure: "Failed to persist encrypted secret", scope: "environment", about: { name } };
		return attempt(this.log, label, () => {
			const isEncrypted = value !== "" && this.secrets.isAvailable();
			if (isEncrypted) this._saveSecretKey(name, value);
			else rmSync(this._secretFile(name), { force: true });
			// The file wins at the next start, so it must not keep the older value.
			const isInClear = value !== "" && !isEncrypted;
			if (isInClear || readEnvFile(this.envPath).has(name)) this._writeEnvFileAtomic();
			return { success: true as const };
		});
	}

	saveAndWrite(name: PersistedKey, value: string): SaveResult {
		const saved = this._saveKey(name, value);
		return saved.success ? (this._rewriteOrLog() ?? saved) : saved;
	}

	private _load({ appPath, resourcesPath }: AppFolders): void {
		const channel = this.env.CORVALEN_CHANNEL;
		loadEnvFile(this.envPath, this.env, { overrides: true });
		if (channel) this.env.CORVALEN_CHANNEL = channel; // it decides on the keychain entry and on updates
		const places = [
			appPath,
			...(resourcesPath ? ["", "app.unpacked", "app"].map((folder) => join(resourcesPath, folder)) : []),
		];
		for (const place of places) loadEnvFile(join(place, ".env"), this.env, { overrides: false });
		const built = readRuntimeEnv(appPath);
		const copied = {
			SUPABASE_URL: built[`${WINDOW_BUILD_PREFIX}SUPABASE_URL`],
			SUPABASE_ANON_KEY: built[`${WINDOW_BUILD_PREFIX}SUPABASE_ANON_KEY`],
			SLACK_CLIENT_ID: built[`${WINDOW_BUILD_PREFIX}SLACK_CLIENT_ID`],
			[`${WINDOW_BUILD_PREFIX}CORVALEN_API_URL`]: built[`${WINDOW_BUILD_PREFIX}CORVALEN_API_URL`],
			R2_UPDATE_URL: built.R2_UPDATE_URL,
			CORVALEN_CHANNEL: built.CORVALEN_CHANNEL,
		};
		for (const [name, value] of Object.entries(copied)) if (value && !this.env[name]) this.env[name] = value;
		// A rewrite of the file keeps no former name, so the value must not stand under it alone.
		for (const { variable, former } of Object.values(ENVIRONMENT_SETTINGS) as Setting<unknown>[]) {
			const value = former && this._getKey(former);
			if (value) this.env[variable] ||= value;
		}
	}

	/** Moves secrets out of the `.env` file, once. Until all of them can be read back, that file stays as it is. */
	private _migrateToSecureStorage(): void {
		mkdirSync(this.secretFolder, { recursive: true });
		delete this.env[FORMER_CLEANUP_KEY];
		const done: SecretVariable[] = [];
		try {
			for (const name of SECRET_VARIABLES.filter((key) => this.env[key])) {
				this._saveVerified(name, this._getKey(name));
				done.push(name);
			}
		} catch (error) {
			const details = { error: errorMessage(error), done };
			this.log.error("Secret migration aborted — plaintext .env preserved", details, "environment");
			return;
		}
		writeFileSync(this.sentinel, "");
		if (existsSync(this.envPath)) this._rewriteOrLog();
		this.log.info("Migrated secrets to encrypted storage", { count: done.length }, "environment");
	}

	private _loadSecretKey(name: SecretVariable): void {
		const file = this._secretFile(name);
		this.unread.delete(name);
		if (!existsSync(file)) return;
		try {
			const { value, needsReencrypt } = this.secrets.decrypt(readFileSync(file));
			this.env[name] = value;
			if (needsReencrypt) this._saveSecretKey(name, value);
		} catch (error) {
			if (!this.secrets.isAvailable()) return void this.unread.add(name);
			const details = { name, code: errorCode(error), error: errorMessage(error) };
			this.log.error("Failed to decrypt secret — user must re-enter", details, "environment");
		}
	}

	private _saveSecretKey(name: SecretVariable, value: string): void {
		mkdirSync(this.secretFolder, { recursive: true });
		replaceFile(this._secretFile(name), this.secrets.encrypt(value));
	}
	private _saveVerified(name: SecretVariable, value: string): void {
		this._saveSecretKey(name, value);
		const { value: readBack } = this.secrets.decrypt(readFileSync(this._secretFile(name)));
		if (readBack !== value) throw new Error(`round-trip verification failed for ${name}`);
	}
	private _secretFile(name: SecretVariable): string {
		return join(this.secretFolder, `${name}.enc`);
	}

	/** On a full disk the old file still holds everything. Answers the failure, if there was one. */
	private _rewriteOrLog(): Failure | void {
		const label = { failure: "Settings could not be written", scope: "environment" };
		return attempt(this.log, label, () => this._writeEnvFileAtomic());
	}

	/** Keeps nothing of the old file but what the environment holds under a persisted name, and the debug switch. */
	private _writeEnvFileAtomic(): void {
		clearInterval(this.hiding);
		const written = PERSISTED_KEYS.map((name) => [name, this._getKey(name)] as const).filter(
			([name, value]) =>
				value && canBeWritten(value) && !(isSecretVariable(name) && this._isKeptEncrypted(name, value)),
		);
		const level = readEnvFile(this.envPath).get(LOG_LEVEL_VARIABLE); // the environment's may be meant for one start
		replaceFile(this.envPath, formatEnvFile(level ? [...written, [LOG_LEVEL_VARIABLE, level]] : written));
		if (!written.some(([name]) => isSecretVariable(name)) || this.secrets.isAvailable()) return;
		this.hiding = setInterval(() => this.secrets.isAvailable() && this._rewriteOrLog(), HIDE_MS).unref();
	}

	/** A secret leaves the file only when its encrypted copy exists; one that has none yet gets it here. */
	private _isKeptEncrypted(name: SecretVariable, value: string): boolean {
		if (!(this.isMigrated || existsSync(this.sentinel)) || !this.secrets.isAvailable()) return false;
		if (existsSync(this._secretFile(name))) return true;
		try {
			this._saveVerified(name, value);
			return true;
		} catch (error) {
			rmSync(this._secretFile(name), { force: true });
			this.log.error(
				"Failed to persist encrypted secret",
				{ name, error: errorMessage(error) },
				"environment",
			);
			return false;
		}
	}
}

for (const [name, row] of Object.entries(ENVIRONMENT_SETTINGS)) {
	const setting = row as Setting<unknown>;
	Object.assign(EnvironmentManager.prototype, {
		[`get${name}`](this: EnvironmentManager) {
			return this.getSetting(setting);
		},
		[`save${name}`](this: EnvironmentManager, value: unknown) {
			return this.saveSetting(setting, value);
		},
	});
}
