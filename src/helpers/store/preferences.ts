/*
 * Keeps settings in the table app_meta and, for those needed at once, in the object `mirrored`,
 * which the caller passes in and shares. loadPreferences fills that object from the table; the
 * setters change it first and store afterwards, so a failed write is logged and the new value
 * still holds for this run. Larger groups of settings are stored as JSON under one key and are
 * read from the table when asked for, except that kept settings sent during this run are answered
 * from memory.
 */
import type { SttQualitySettings, WhisperVadSettings } from "#types/speech.ts";
import type { Flag } from "#types/store.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { type KeptSettings, readKeptSettings } from "#utils/settings/keptSettings.ts";
import { clampAudioRetentionDays } from "#utils/store/clampAudioRetentionDays.ts";
import type { StoreContext } from "./storeContext.ts";

interface BrewContextDefaults {
	brewContextIncludePriorBrews: boolean;
	brewContextIncludeLinkedChat: boolean;
	brewContextPriorBrewCount: number;
	brewContextBudgetPercent: number;
}

/** Settings of the windows that the main process needs before any window is open, as they were last sent. */
export interface MirroredPreferences {
	/** What every new note gets. */
	defaultAutoGenerateBrews: Flag;
	brewContextDefaults: BrewContextDefaults;
	audioRetentionDays: number;
}

const brewContextKeys = {
	brewContextIncludePriorBrews: "brew_context_include_prior_brews",
	brewContextIncludeLinkedChat: "brew_context_include_linked_chat",
	brewContextPriorBrewCount: "brew_context_prior_brew_count",
	brewContextBudgetPercent: "brew_context_budget_percent",
} as const satisfies Record<keyof BrewContextDefaults, string>;
const brewContextFields = Object.entries(brewContextKeys) as [keyof BrewContextDefaults, string][];

export type PreferencesStore = ReturnType<typeof preferencesStore>;

/** Reading and writing preferences never fails: the windows hold the originals and send them again. */
export const preferencesStore = (ctx: StoreContext, mirrored: MirroredPreferences) => {
	// Null stands for a missing row as well as for a stored null.
	const getAppMeta = (key: string): string | null =>
		ctx.sql<{ value: string | null }>("SELECT value FROM app_meta WHERE key = ?").get(key)?.value ?? null;
	/** Stored as text: a large number bound as such would read "1700000000000.0". */
	const setAppMeta = (key: string, value?: string | number | null): void => {
		const text = value == null ? null : String(value);
		ctx.sql("INSERT OR REPLACE INTO app_meta (key, value) VALUES (?, ?)").run(key, text);
	};
	const warn = (message: string, scope: string, error: unknown, about: object = {}) =>
		ctx.log.warn(message, { ...about, error: errorMessage(error) }, scope);
	// Unlike setAppMeta, which passes errors on, this logs them, so that a setter can still answer
	// with the value it has taken over.
	const keep = (key: string, value: string | number): void => {
		try {
			setAppMeta(key, value);
		} catch (error) {
			warn("Failed to persist app_meta key", "notes", error, { key });
		}
	};
	const assign = (field: keyof BrewContextDefaults, value: boolean | number) => {
		// A new object each time: one that was handed out before doesn't change, so read the
		// current values through `mirrored`.
		mirrored.brewContextDefaults = { ...mirrored.brewContextDefaults, [field]: value };
	};

	const loadBrewContextDefaults = () => {
		for (const [field, key] of brewContextFields) {
			// Each key has its own try: one that can't be read keeps its default, and the others
			// still load.
			try {
				const stored = getAppMeta(key);
				if (stored === null) continue;
				// The value already there decides how the text is read, so the defaults passed in
				// must have the right types. For a flag "1" is true and all else false; for a
				// number "12" gives 12, while "abc" gives NaN and leaves the default.
				const isFlag = typeof mirrored.brewContextDefaults[field] === "boolean";
				const value = isFlag ? stored === "1" : Number.parseInt(stored, 10);
				if (!Number.isNaN(value)) assign(field, value);
			} catch (error) {
				warn("Failed to read brew context default", "notes", error, { key });
			}
		}
	};

	const recordUnder = <T extends object>(key: string, scope = "transcription") => ({
		read: (): T | null => {
			try {
				const stored = getAppMeta(key);
				const value: unknown = stored ? JSON.parse(stored) : null;
				// JSON such as 5 or [1] is valid but no record, and counts as nothing stored. The
				// fields themselves are not checked, just cast.
				return value instanceof Object && !Array.isArray(value) ? (value as T) : null;
			} catch (error) {
				warn(`Failed to read ${key}; falling back to defaults`, scope, error);
				return null;
			}
		},
		write: (settings?: T): void => {
			try {
				// Without settings an empty record is stored, which reads back as {} and not as
				// null.
				setAppMeta(key, JSON.stringify(settings ?? {}));
			} catch (error) {
				warn(`Failed to persist ${key}`, scope, error);
			}
		},
	});
	const vad = recordUnder<WhisperVadSettings>("whisper_vad_settings");
	const quality = recordUnder<SttQualitySettings>("stt_quality_settings");
	const kept = recordUnder<KeptSettings>("kept_settings", "settings");
	/** Holds also when it can't be stored: with a full disk, sound would go on to a service that the user has left. */
	let told: KeptSettings | undefined;

	return {
		getAppMeta,
		setAppMeta,
		/** At start, once the tables are there. */
		loadPreferences: (): void => {
			const autoBrews = getAppMeta("default_auto_generate_brews");
			// Any stored text but "0" means on; without a row the initial value stays.
			if (autoBrews !== null) mirrored.defaultAutoGenerateBrews = autoBrews === "0" ? 0 : 1;
			const days = getAppMeta("audio_retention_days");
			if (days !== null) mirrored.audioRetentionDays = clampAudioRetentionDays(days);
			loadBrewContextDefaults();
		},
		setDefaultAutoGenerateBrews: (value: unknown): Flag => {
			// Just these three mean on: the text "true" gives 0.
			const flag = value === 1 || value === true || value === "1" ? 1 : 0;
			mirrored.defaultAutoGenerateBrews = flag;
			try {
				setAppMeta("default_auto_generate_brews", flag);
			} catch (error) {
				warn("Failed to persist default_auto_generate_brews", "notes", error);
			}
			return flag;
		},
		setAudioRetentionDays: (days: unknown): number => {
			// The limits are applied before storing, so memory and table get the same number;
			// loadPreferences applies them again to what it reads.
			mirrored.audioRetentionDays = clampAudioRetentionDays(days);
			keep("audio_retention_days", mirrored.audioRetentionDays);
			return mirrored.audioRetentionDays;
		},
		/** A field that is left out stays as it is. Numbers are kept as sent; whoever uses them applies the limits. */
		setBrewContextDefaults: (preferences?: object | null): BrewContextDefaults => {
			const given = (preferences ?? {}) as Record<string, unknown>;
			for (const [field, key] of brewContextFields) {
				const value = given[field];
				if (value === undefined) continue;
				if (typeof mirrored.brewContextDefaults[field] === "boolean") {
					// Flags are not converted: 1 or "true" is passed over and the old value stays.
					if (typeof value !== "boolean") continue;
					assign(field, value);
					keep(key, value ? "1" : "0");
				} else if (Number.isFinite(Number(value))) {
					// Text that holds a number is taken too: "7.6" becomes 8, while "many" gives
					// NaN and never gets here.
					assign(field, Math.round(Number(value)));
					keep(key, Math.round(Number(value)));
				}
			}
			return mirrored.brewContextDefaults;
		},
		getWhisperVadSettings: vad.read,
		setWhisperVadSettings: vad.write,
		getSttQualitySettings: quality.read,
		setSttQualitySettings: quality.write,
		// What was sent during this run goes before the table, which counts until the first
		// setKeptSettings.
		getKeptSettings: (): KeptSettings => readKeptSettings(told ?? kept.read(), process.env),
		setKeptSettings: (settings: KeptSettings): void => {
			told = settings;
			kept.write(settings);
		},
	};
};
