import type { FitVerdict } from "#utils/catalogue/grading/modelFit.ts";

/** Two variants of one look, not two hues. */
export type ColorScheme = "purple" | "blue";

/** What a card says of a model. */
export interface ModelCardOption {
	/** The model's id. */
	value: string;
	label: string;
	/** Shown only where there is no `sizeLabel`. */
	description?: string;
	/** "1.5GB"; with it come the facts of size and quality. */
	sizeLabel?: string;
	/** One more line below the facts. */
	detail?: string;
	/** A page about the model. */
	specUrl?: string;
	icon?: string;
	/** The icon is drawn in one dark colour. */
	invertInDark?: boolean;
	recommended?: boolean;
	/** Absent: unknown. */
	fit?: FitVerdict;
	/** Warns of what doesn't fit. */
	fitLabel?: string;
	/** Of models of this computer. */
	isDownloaded?: boolean;
	isDownloading?: boolean;
	/** Why its download failed, in the user's language. */
	error?: string;
}
