/*
 * Shows the chosen file with its size and engine, and offers the step that fits. The verdict of
 * fitUpload drives everything: a file that fits, whole or in parts, can be transcribed; one that
 * is too large can only be put back; one that is too large just for the key gets an explanation
 * and, where possible, a way to the cloud. Starting and cancelling go through the shared upload
 * store.
 */
import "#renderer/ui/rows.css";
import { CircleAlert, FileHeadphone, Info, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";
import { beginWithSignIn } from "#renderer/account/cloudMigration.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { fitUpload, formatUploadSize } from "#utils/activity/uploadRules.ts";
import { isRouteAvailable } from "#utils/catalogue/presets/engineRoutes.ts";
import { BY_ACCOUNT } from "#utils/speech/whoHears.ts";
import { type UploadFile, upload } from "./uploadStore.ts";
import type { UploadEngine } from "./useUploadEngine.ts";

/** The file, whether its engine can take it, and what else could. */
export function ChosenFile({ file, engine }: { file: UploadFile; engine: UploadEngine }) {
	const { t, i18n } = useTranslation();
	// Worked out on each render, so another engine changes the verdict and the buttons without the
	// file being chosen again.
	const fit = fitUpload(file.sizeBytes, engine.route);
	// A size of 0 gives false, which the filter below drops: the line then shows the engine's
	// label alone, with no stray dot.
	const size = file.sizeBytes > 0 && formatUploadSize(file.sizeBytes, i18n.language);
	return (
		<>
			<div className="panel flex items-center gap-3.5 py-3.5 ps-4 pe-2.5">
				<span className="muted grid size-9 shrink-0 place-items-center rounded-md bg-background">
					<Icon of={FileHeadphone} size="lg" />
				</span>
				<span className="grow">
					<b className="block truncate font-semibold" title={file.name}>
						{file.name}
					</b>
					<span className="muted small num">{[size, engine.label].filter(Boolean).join(" · ")}</span>
				</span>
				<IconButton icon={X} label={t("common.removeItem", { name: file.name })} onClick={upload.reset} />
			</div>
			{fit === "tooLarge" && (
				<Banner icon={CircleAlert} tone="danger" className="mt-3">
					{t("notes.upload.fileTooLarge")}
				</Banner>
			)}
			{fit === "tooLargeForKey" && <TooLargeForKey />}
			{fit === "parts" && <p className="muted small mt-2.5">{t("notes.upload.largeFileNote")}</p>}
			<div className="mt-4 flex gap-2">
				{(fit === "fits" || fit === "parts") && (
					<Button look="primary" autoFocus onClick={() => void upload.transcribe()}>
						{t("notes.upload.transcribe")}
					</Button>
				)}
				{fit === "tooLargeForKey" && <WayToTheCloud />}
				<Button look="quiet" onClick={upload.reset}>
					{t("notes.upload.cancel")}
				</Button>
			</div>
		</>
	);
}

/**
 * Determined once, when the module loads.
 */
const hasCloud = isRouteAvailable("talvenmarkCloud");
/**
 * Shared by the banner and the button, so both change together when the user signs in.
 */
const useIsSignedIn = () => useSettingsStore((settings) => settings.isSignedIn);

/**
 * Without the cloud route only the heading remains. The hint about switching needs a signed-in
 * user, just like the button it speaks of.
 */
function TooLargeForKey() {
	const { t } = useTranslation();
	const isSignedIn = useIsSignedIn();
	return (
		<Banner icon={Info} className="mt-3">
			<b className="block font-semibold">{t("notes.upload.byokTooLarge")}</b>
			{hasCloud && t("notes.upload.byokTooLargeDetail")}
			{hasCloud && isSignedIn && (
				<span className="mt-1.5 block">{t("notes.upload.switchToCloudForLargeFiles")}</span>
			)}
		</Banner>
	);
}

function WayToTheCloud() {
	const { t } = useTranslation();
	const isSignedIn = useIsSignedIn();
	// Offers nothing where there is no cloud, or where a signed-out user couldn't create an
	// account. For someone signed in, the second condition doesn't matter.
	if (!hasCloud || (!isSignedIn && !isHostedAuthConfigured)) return null;
	return isSignedIn ? (
		<Button look="primary" onClick={() => assignSpeech(BY_ACCOUNT)}>
			{t("notes.upload.switchToCloud")}
		</Button>
	) : (
		<Button look="primary" onClick={beginWithSignIn}>
			{t("notes.upload.createAccount")}
		</Button>
	);
}
