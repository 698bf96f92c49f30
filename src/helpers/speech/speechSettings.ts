import type { PreferencesStore } from "#helpers/store/preferences.ts";
import type { SttQualitySettings, WhisperVadSettings } from "#types/speech.ts";
import type { SttNormalizeOptions } from "#utils/speech/normalizeSttResult.ts";
import {
	resolveContextSileroEnabled,
	resolveWhisperVadSettings,
	type SpeechContext,
	sanitizeWhisperVadConfig,
	type WhisperVadOptions,
} from "#utils/speech/whisperVad.ts";

type Store = Pick<
	PreferencesStore,
	"getWhisperVadSettings" | "setWhisperVadSettings" | "getSttQualitySettings" | "setSttQualitySettings"
>;

/**
 * How speech is recognised, as the windows last said it. Kept in the store too: whisper's server is started before any
 * window is open, and with other settings the first dictation would have to start it again.
 */
export class SpeechSettings {
	private vad: WhisperVadSettings;
	private quality: SttQualitySettings;

	constructor(private readonly store: Store) {
		this.vad = resolveWhisperVadSettings(store.getWhisperVadSettings());
		this.quality = resolveQuality(store.getSttQualitySettings());
	}

	getWhisperVadSettings(): WhisperVadSettings {
		return this.vad;
	}
	setWhisperVadSettings(update?: Partial<WhisperVadSettings> | null): WhisperVadSettings {
		this.vad = resolveWhisperVadSettings({ ...this.vad, ...update });
		this.store.setWhisperVadSettings(this.vad);
		return this.vad;
	}
	/** Goes along with every recognition by whisper, read anew each time. */
	getWhisperVadOptionsForContext(context?: SpeechContext): WhisperVadOptions {
		const vadEnabled = resolveContextSileroEnabled(this.vad, context);
		return { vadEnabled, vadConfig: sanitizeWhisperVadConfig(this.vad) };
	}

	getSttQualitySettings(): SttQualitySettings {
		return this.quality;
	}
	setSttQualitySettings(update?: Partial<SttQualitySettings> | null): SttQualitySettings {
		this.quality = resolveQuality({ ...this.quality, ...update });
		this.store.setSttQualitySettings(this.quality);
		return this.quality;
	}
	getSttNormalizeOptions(): SttNormalizeOptions {
		return { truncateRunaway: this.quality.removeTranscriptionLoops };
	}
}

const resolveQuality = (stored: Partial<SttQualitySettings> | null): SttQualitySettings => ({
	removeTranscriptionLoops: stored?.removeTranscriptionLoops !== false,
});
