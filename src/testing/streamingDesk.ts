import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { startStandInStreaming } from "./standInStreaming.ts";

export interface StreamingDesk extends DictationDesk {
	/** Hears what is dictated while it is spoken. */
	service: Awaited<ReturnType<typeof startStandInStreaming>>;
}

/** A desk whose dictations go to a service as they are spoken, under the user's own key. */
export async function startStreamingDesk(): Promise<StreamingDesk> {
	const service = await startStandInStreaming("openai-realtime");
	const desk = await startDictationDesk();
	await desk.app.main(({ made }, url) => {
		Object.assign(made.dictationStreams["openai-realtime"]["service"], { url });
	}, service.url);
	await desk.app.page("mainWindow", `appBridge.saveOpenAIKey("sk-test")`);
	await desk.choose({
		dictationDestination: "paste",
		useLocalWhisper: false,
		useCleanupModel: false,
		transcriptionMode: "providers",
		cloudTranscriptionMode: "byok",
		cloudTranscriptionProvider: "openai",
		cloudTranscriptionModel: "gpt-transcribe",
	});
	const { end: endDesk } = desk;
	const end = async () => {
		service.end();
		await endDesk();
	};
	return Object.assign(desk, { service, end });
}
