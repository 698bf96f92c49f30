import type { TFunction } from "i18next";
import type { EngineSetup, ModelDownload, SpeechReadiness } from "#types/speechReadiness.ts";
import { describeDownloadError } from "#utils/catalogue/describeDownloadError.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";

type Part = "engine" | "model" | "ffmpeg";
interface Found {
	has: Record<Part, boolean>;
	/** For people: where each belongs, or how it is installed. */
	cures: Record<Part, string>;
	/** How far its building is, where somebody builds it. */
	engine: EngineSetup | null;
	download: ModelDownload | null;
}

/** What is there counts more than what is said of it. */
export function decideReadiness({ has, cures, engine, download }: Found): SpeechReadiness {
	const lack = (
		what: Part,
		reason: "offline" | "failed" | "absent" = "absent",
		detail = cures[what],
	): SpeechReadiness => ({ state: "missing", what, reason, detail });
	if (!has.engine) {
		if (engine?.engine === "building") return { state: "building" };
		return engine?.engine === "failed" ? lack("engine", "failed", engine.problem) : lack("engine");
	}
	if (!has.model) {
		if (download?.state === "fetching") return download;
		return download ? lack("model", download.state, download.problem) : lack("model");
	}
	return has.ffmpeg ? { state: "ready" } : lack("ffmpeg");
}

export interface ReadinessWords {
	title: string;
	/** What to do, or how long it takes. */
	description: string;
	/** The model setup has it. */
	isModelMissing?: boolean;
}

/** The words for it, wherever it is shown; null when nothing is waited for. */
export function describeReadiness(
	readiness: SpeechReadiness,
	t: TFunction,
	of: EngineRole = "speech",
): ReadinessWords | null {
	const isLanguage = of === "text";
	switch (readiness.state) {
		case "ready":
			return null;
		case "building":
			return isLanguage
				? { title: t("speech.buildingLanguage.title"), description: t("speech.buildingLanguage.description") }
				: { title: t("speech.building.title"), description: t("speech.building.description") };
		case "fetching": {
			const { received, total } = readiness;
			const percent = total > 0 ? Math.floor((received / total) * 100) : 0;
			const text = isLanguage ? "speech.fetchingLanguage" : "speech.fetching";
			return { title: t(`${text}.title`, { percent }), description: t(`${text}.description`) };
		}
		case "missing": {
			const { what, reason, detail } = readiness;
			const ofLanguage = what === "model" ? "languageModel" : "languageEngine";
			const named = isLanguage ? ofLanguage : what;
			const title = t(`speech.missing.${named}`);
			if (what !== "model" && reason === "failed") return { title, description: detail };
			const description =
				reason === "failed"
					? describeDownloadError(t, detail)
					: t(`speech.cure.${reason === "offline" ? reason : named}`, { detail });
			return { title, description, isModelMissing: what === "model" };
		}
	}
}
