/*
 * Tells of a new version and sends update, install or dismiss over the bridge. forceUpdate decides
 * the wording and whether the card can be closed, whereas state decides the button's action. After
 * a click the button is disabled, and the card stays a moment longer so that its new label can be
 * read.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { NoticeCard } from "./NoticeCard.tsx";
import { useNotice } from "./useNotice.ts";

/**
 * Milliseconds that the card stays readable after an answer.
 */
const READ_MS = 400;
const TEXTS = {
	available: { title: "updateNotification.title", body: "updateNotification.body" },
	downloaded: { title: "updateNotification.readyTitle", body: "updateNotification.readyBody" },
	required: { title: "updateNotification.forceTitle", body: "updateNotification.forceBody" },
} as const;
const source = {
	listen: bridge.onUpdateNotificationData,
	fetch: bridge.getUpdateNotificationData,
	tellReady: bridge.updateNotificationReady,
};

/** Tells of a new version. One that is required can't be closed. */
export default function UpdateNotificationCard() {
	const { t } = useTranslation();
	const { data, isShown, isAnswered, answer } = useNotice(source);
	// Empty until the main button is clicked; from then on a text here replaces the usual label.
	const [progress, setProgress] = useState("");
	if (!data) return null;
	const { version, state, forceUpdate, manualInstall } = data;
	// forceUpdate wins over state: a required update that is already downloaded gets the
	// "required" texts, though its button still offers the restart.
	const texts = TEXTS[forceUpdate ? "required" : state];
	const isDownloaded = state === "downloaded";

	const respond = (action: "update" | "install" | "dismiss") =>
		answer(() => bridge.updateNotificationRespond(action), { readMs: READ_MS });
	const update = () => {
		// A manual install that isn't downloaded gets no progress text and keeps its label.
		if (isDownloaded) setProgress(t("updateNotification.restarting"));
		else if (!manualInstall) setProgress(t("updateNotification.downloading"));
		respond(isDownloaded ? "install" : "update");
	};
	return (
		<NoticeCard
			isShown={isShown}
			title={t(texts.title)}
			body={t(texts.body, { version })}
			action={
				<Button look="primary" size="sm" disabled={isAnswered} onClick={update}>
					{progress || t(isDownloaded ? "updateNotification.restartNow" : "updateNotification.cta")}
				</Button>
			}
			onClose={forceUpdate ? undefined : () => respond("dismiss")}
		/>
	);
}
