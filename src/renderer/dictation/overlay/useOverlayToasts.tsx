/*
 * Listens to the bridge while the overlay is mounted and turns what it reports into toasts. The
 * first effect holds the subscriptions with translated texts and makes them anew when `t` changes;
 * the second remembers the toast of a recording trouble from one report to the next, so it stays
 * apart. Learned words go to the notification store as well, and unlearning them takes away both.
 * One subscription shows nothing and only keeps a setting.
 */
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { UnlearnButton } from "#renderer/dictation/dictationNotices.tsx";
import { addNotification, dismissNotification } from "#renderer/notices/notificationStore.ts";
import { keep } from "#renderer/settings/sync.ts";
import type { ToastState } from "#renderer/ui/toasts/toastStore.ts";

/** What others have to say in the overlay: of its hotkey, words learned from corrections, and recordings out of sight. */
export function useOverlayToasts(toast: ToastState["toast"], dismiss: ToastState["dismiss"]): void {
	const { t } = useTranslation();
	useEffect(() => {
		/** Else a key that is held to talk would just do nothing. */
		const tellOfHold = (description: string) =>
			toast({
				title: t("settingsPage.general.hotkey.linuxPttPermissionTitle"),
				description,
				duration: 15_000,
			});
		const stops = [
			bridge.onHotkeyFallbackUsed((keys) =>
				toast({
					title: t("app.toasts.hotkeyChanged.title"),
					description: t("app.toasts.hotkeyChanged.description", keys),
					duration: 8000,
				}),
			),
			bridge.onHotkeyRegistrationFailed(() =>
				toast({
					title: t("app.toasts.hotkeyUnavailable.title"),
					description: t("app.toasts.hotkeyUnavailable.description"),
					duration: 10_000,
				}),
			),
			bridge.onLinuxPttPermissionDenied(() =>
				tellOfHold(t("settingsPage.general.hotkey.linuxPttPermissionDescription")),
			),
			bridge.onWindowsPushToTalkUnavailable(() => tellOfHold(t("windows.pttUnavailable"))),
			bridge.onCorrectionsLearned((words) => {
				if (!Array.isArray(words) || words.length === 0) return;
				const title = t("app.toasts.addedToDict", {
					words: words.map((text) => t("common.quoted", { text })).join(", "),
				});
				const entry = addNotification({ type: "info", title, description: "", learned: words });
				// Reads `id`, which is declared further down: it may only run once `toast` has
				// returned, as it does when the button calls `onDone`.
				const forget = () => {
					dismiss(id);
					dismissNotification(entry);
				};
				const action = <UnlearnButton words={words} bridge={bridge} onDone={forget} />;
				const id = toast({ title, variant: "success", duration: 6000, action });
			}),
			bridge.onFloatingIconAutoHideChanged((isOn) => keep("floatingIconAutoHide", isOn)),
		];
		// Without this a change of the language would leave the old listeners in place, and each
		// event would be told twice.
		return () => {
			for (const stop of stops) stop();
		};
	}, [t, toast, dismiss]);
	useEffect(() => {
		let trouble = ""; // it may last, also through a change of the language
		return bridge.onRecordingTrouble((told) => {
			// A new report takes the place of the last one; an empty report only takes that one
			// down.
			if (trouble) dismiss(trouble);
			trouble = told ? toast(told) : "";
		});
	}, [toast, dismiss]);
}
