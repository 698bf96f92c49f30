/*
 * Draws a strip about the models being installed during onboarding: an alert when the installation
 * failed, progress while it runs, and otherwise nothing. The state of the preset installation
 * decides which strip appears, while the download jobs supply the numbers in it.
 */
import { CircleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { areRequiredModelsAssigned } from "#renderer/catalogue/modelGate.ts";
import { usePresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { useDownloadJobs } from "#renderer/catalogue/useDownloadJobs.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { aggregateDownloadProgress, formatDownloadCounter } from "#utils/catalogue/downloadProgress.ts";

/** The models of the chosen set-up come while the user goes on. */
export function OnboardingDownloadNotice() {
	const { t, i18n } = useTranslation();
	const { status } = usePresetInstall();
	const jobs = useDownloadJobs();
	// `toSorted` works on a copy, so the list from the hook keeps its order. Without jobs `latest`
	// is undefined.
	const [latest] = jobs.toSorted((a, b) => b.startedAt - a.startedAt);
	// Whoever has chosen other engines since then lacks nothing.
	if (status === "failed" && !areRequiredModelsAssigned()) {
		return (
			<Strip
				role="alert"
				mark={<Icon of={CircleAlert} size="lg" className="text-destructive" />}
				title={t("onboarding.download.failedHeading")}
				text={t("onboarding.download.failedBody")}
			/>
		);
	}
	// An installation whose first job is not there yet shows nothing, as there is no download to
	// count.
	if (status !== "installing" || !latest) return null;
	const title = t("onboarding.download.heading");
	// The bar covers all jobs together, whereas the counter beside it shows the latest one alone.
	// A fraction of 0.4 becomes 40 percent, and null is passed on for an unknown share.
	const fraction = aggregateDownloadProgress(jobs);
	return (
		<Strip
			role="status"
			mark={<Spinner className="text-primary" />}
			title={title}
			text={t("onboarding.download.body")}
		>
			{latest.receivedBytes > 0 && (
				<span className="muted small num">{formatDownloadCounter(latest, i18n.language)}</span>
			)}
			<div className="w-48 flex-none">
				<Progress label={title} percent={fraction === null ? null : fraction * 100} />
			</div>
		</Strip>
	);
}

interface StripProps {
	role: "alert" | "status";
	mark: ReactNode;
	title: string;
	text: string;
	children?: ReactNode;
}
/**
 * The role sits on the text alone. The children stay outside it, so a screen reader is not made to
 * announce each change of the counter.
 */
const Strip = ({ role, mark, title, text, children }: StripProps) => (
	<div className="flex min-h-13 items-center gap-3 border-t border-border py-2">
		{mark}
		<div className="grow" role={role}>
			<b className="block font-semibold">{title}</b>
			<span className="muted small">{text}</span>
		</div>
		{children}
	</div>
);
