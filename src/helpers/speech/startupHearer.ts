import { onThisComputer, type SpeechHearer } from "#utils/speech/whoHears.ts";

/** The engine on this computer that was in use last; null: speech went elsewhere, or nobody has said yet. */
export function startupHearer(env: NodeJS.ProcessEnv): SpeechHearer | null {
	const { LOCAL_TRANSCRIPTION_PROVIDER: engine, PARAKEET_MODEL, LOCAL_WHISPER_MODEL } = env;
	if (engine === "nvidia") return onThisComputer(engine, PARAKEET_MODEL);
	return engine ? onThisComputer("whisper", LOCAL_WHISPER_MODEL) : null;
}
