/*
 * Shows a card about a detected meeting and sends the choice back over the bridge. Data may be
 * pushed or fetched; useNotice handles both, and nothing is drawn until some has arrived.
 */
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { NoticeCard } from "./NoticeCard.tsx";
import { useNotice } from "./useNotice.ts";

/**
 * Built once when the module loads, so the hook gets the same object on each render.
 */
const source = {
	listen: bridge.onMeetingNotificationData,
	fetch: bridge.getMeetingNotificationData,
	tellReady: bridge.meetingNotificationReady,
};

/** Offers to record a call or a meeting. */
export default function MeetingNotificationCard() {
	const { t } = useTranslation();
	const { data, isShown, answer } = useNotice(source);
	if (!data) return null;
	const respond = (action: "start" | "dismiss") => () =>
		answer(() => bridge.meetingNotificationRespond(data.detectionId, action));
	return (
		<NoticeCard
			isShown={isShown}
			title={data.title || t("meetingNotification.title")}
			body={data.body || t("meetingNotification.body")}
			action={
				<Button look="primary" size="sm" onClick={respond("start")}>
					{t("meetingNotification.startRecording")}
				</Button>
			}
			onClose={respond("dismiss")}
		/>
	);
}
