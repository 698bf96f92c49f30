import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

/** Fetches the whole recording as soon as it is drawn. */
export function RecordingAudioPlayer({ transcriptionId }: { transcriptionId: number }) {
	const { t } = useTranslation();
	/** Without an address there is no sound. */
	const [found, setFound] = useState<{ id: number; address?: string }>();
	useEffect(() => {
		let isGone = false;
		let made: string | undefined;
		inBackground(logger, "Fetching a recording", async () => {
			const answer = await settle(bridge.getAudioPlayback(transcriptionId));
			if (isGone) return;
			if (!answer.success || !answer.buffer) return setFound({ id: transcriptionId });
			const address = URL.createObjectURL(
				new Blob([new Uint8Array(answer.buffer)], { type: answer.mime || "audio/webm" }),
			);
			made = address;
			setFound({ id: transcriptionId, address });
		});
		return () => {
			isGone = true;
			if (made) URL.revokeObjectURL(made);
		};
	}, [transcriptionId]);
	if (found?.id !== transcriptionId) {
		return (
			<p className="muted small cluster gap-1.5">
				<span className="spinner" aria-hidden="true" />
				{t("notes.recordings.loadingAudio")}
			</p>
		);
	}
	if (!found.address) return <p className="muted small">{t("notes.recordings.audioUnavailable")}</p>;
	// biome-ignore lint/a11y/useMediaCaption: its words stand in the note
	return <audio src={found.address} controls preload="metadata" className="w-full" />;
}
