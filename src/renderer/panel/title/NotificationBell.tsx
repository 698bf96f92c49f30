import "./titleBar.css";
import { Bell, Trash2, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { CopyButton, RetryButton, retry, UnlearnButton } from "#renderer/dictation/dictationNotices.tsx";
import {
	clearAll,
	dismissNotification,
	markAllRead,
	useNotifications,
} from "#renderer/notices/notificationStore.ts";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Count } from "#renderer/ui/Marks.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";

export function NotificationBell() {
	const { t, i18n } = useTranslation();
	const time = new Intl.DateTimeFormat(i18n.language, { hour: "numeric", minute: "2-digit" });
	const { notifications, unreadCount: arrived } = useNotifications();
	const unreadCount = Math.min(arrived, notifications.length); // some are gone before anybody has read them
	const { toast } = useToast();
	const retryEntry = async (id: string, transcriptionId: number) => {
		const isDone = await retry(transcriptionId, bridge, toast);
		if (isDone) dismissNotification(id);
		return isDone;
	};
	const title = t("studio.titlebar.notifications");
	const label = unreadCount > 0 ? t("studio.titlebar.notificationsUnread", { count: unreadCount }) : title;
	return (
		<span className="bell">
			<Popover
				label={title}
				align="end"
				className="w-80"
				onOpenChange={(isOpen) => isOpen && markAllRead()}
				trigger={<IconButton icon={Bell} label={label} />}
			>
				<div className="cluster justify-between px-2 py-1">
					<b>{title}</b>
					{notifications.length > 0 && (
						<IconButton icon={Trash2} label={t("controlPanel.history.clearAll")} onClick={clearAll} />
					)}
				</div>
				{notifications.length === 0 && (
					<p className="muted small px-2 pb-2">{t("studio.titlebar.noNotifications")}</p>
				)}
				{notifications.map(({ transcriptionId, ...entry }) => (
					<div
						key={entry.id}
						role="group"
						aria-label={entry.title} // of which one its buttons are
						className="flex items-start gap-2 px-2 py-1.5"
					>
						<div className="grow min-w-0">
							<div className="flex gap-2">
								<b className="min-w-0 break-words">{entry.title}</b>
								<span className="num small ms-auto whitespace-nowrap text-faint">
									{time.format(entry.timestamp)}
								</span>
							</div>
							<p className="muted small break-words whitespace-pre-line">{entry.description}</p>
							{entry.text && <CopyButton text={entry.text} bridge={bridge} />}
							{entry.learned && (
								<UnlearnButton
									words={entry.learned}
									bridge={bridge}
									onDone={() => dismissNotification(entry.id)}
								/>
							)}
							{transcriptionId !== undefined && (
								<RetryButton retry={() => retryEntry(entry.id, transcriptionId)} />
							)}
						</div>
						<IconButton
							icon={X}
							label={t("commandSearch.footer.dismiss")}
							onClick={() => dismissNotification(entry.id)}
						/>
					</div>
				))}
			</Popover>
			{unreadCount > 0 && <Count of={unreadCount} />}
		</span>
	);
}
