import { create } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { NoteRecordingProvider } from "#types/speech.ts";

/** Null: not loaded. An empty list: nothing is offered, as without a cloud address. */
export const useNoteRecordingProvidersStore = create<{ providers: NoteRecordingProvider[] | null }>()(() => ({
	providers: null,
}));

let running: Promise<NoteRecordingProvider[] | null> | null = null;

/** Callers of the same moment share one request; a failure leaves the list as it was. */
export function fetchNoteRecordingProviders(): Promise<NoteRecordingProvider[] | null> {
	if (!bridge.getNoteRecordingConfig) return Promise.resolve(null);
	running ??= ask(bridge.getNoteRecordingConfig).finally(() => {
		running = null;
	});
	return running;
}

async function ask(getConfig: NonNullable<typeof bridge.getNoteRecordingConfig>) {
	try {
		const answer = await getConfig();
		if (!answer?.success) throw new Error("Note recording config unavailable");
		const providers = Array.isArray(answer.providers) ? answer.providers : [];
		useNoteRecordingProvidersStore.setState({ providers });
		return providers;
	} catch (error) {
		logger.warn("Failed to fetch note recording providers", error, "streamingProviders");
		return null;
	}
}
