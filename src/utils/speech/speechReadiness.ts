import type { TFunction } from "i18next";
import type { SpeechReadiness, SpeechSetup } from "#types/speechReadiness.ts";

type Part = "engine" | "model" | "ffmpeg";
interface Found {
	has: Record<Part, boolean>;
	/** For people: where each belongs, or how it is installed. */
	cures: Record<Part, string>;
	/** What is being prepared beside the application, if anything is. */
	setup: SpeechSetup | null;
}

/** What is there counts more than what the set-up says of it. */
export function decideReadiness({ has, cures, setup }: Found): SpeechReadiness {
	const lack = (what: Part, reason: "offline" | "failed" | "absent" = "absent"): SpeechReadiness => {
		const detail = reason === "failed" ? setup?.problem : undefined;
		return { state: "missing", what, reason, detail: detail ?? cures[what] };
	};
	if (!has.engine) {
		if (setup?.engine === "building") return { state: "building" };
		return lack("engine", setup?.engine === "failed" ? "failed" : "absent");
	}
	if (!has.model) {
		if (!setup || setup.model === "ready") return lack("model");
		const { model, received, total } = setup;
		return model === "fetching" ? { state: "fetching", received, total } : lack("model", model);
	}
	return has.ffmpeg ? { state: "ready" } : lack("ffmpeg");
}

export interface ReadinessWords {
	title: string;
	/** What to do, or how long it takes. */
	description: string;
}

/** The words for it, wherever it is shown; null when nothing is waited for. */
export function describeReadiness(
	readiness: SpeechReadiness,
	t: TFunction,
	of: "speech" | "language" = "speech",
): ReadinessWords | null {
	const isLanguage = of === "language";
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
			return {
				title: t("speech.fetching.title", { percent }),
				description: t("speech.fetching.description"),
			};
		}
		case "missing": {
			const { what, reason, detail } = readiness;
			const title = t(`speech.missing.${isLanguage ? "languageEngine" : what}`);
			if (reason === "failed") return { title, description: detail };
			const cure = reason === "offline" ? "offline" : what;
			return { title, description: t(`speech.cure.${cure}`, { detail }) };
		}
	}
}
