import "./splash.css";
import { type CSSProperties, useEffect, useEffectEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Mark } from "#renderer/ui/Icon.tsx";
import { MakerTiles } from "./MakerTiles.tsx";
import type { BootstrapPhase } from "./startBootstrap.ts";

/** Who makes it, a breath, what it is. */
const STAGES = {
	company: { lasts: 1300, next: "handover" },
	handover: { lasts: 450, next: "product" },
	product: { lasts: 1240, next: null },
} as const;

const PHASES = {
	auth: "splash.authenticating",
	settings: "splash.syncingSettings",
	models: "splash.loadingModels",
	ready: "splash.ready",
} as const satisfies Record<BootstrapPhase, string>;
const ORDER = Object.keys(PHASES) as BootstrapPhase[];

/** A spoken word as a level meter shows it: the same at every start. */
const WAVE = Array.from({ length: 44 }, (_, i) => {
	const level = Math.sin((Math.PI * i) / 44) * (0.72 + 0.3 * Math.sin(1.7 * i) + 0.22 * Math.sin(0.61 * i));
	return { level: Math.min(1, Math.max(0.16, level)), delay: Math.min(6 * i, 260) };
});

interface StartupSplashProps {
	phase: BootstrapPhase;
	/** Stands in place of the phase's own text. */
	message?: string;
	timedOut?: boolean;
	/** The sequence has been seen. */
	onSequenceComplete?: () => void;
}
export function StartupSplash({ phase, message, timedOut, onSequenceComplete }: StartupSplashProps) {
	const { t } = useTranslation();
	const [stage, setStage] = useState<keyof typeof STAGES>("company");
	const complete = useEffectEvent(() => onSequenceComplete?.());

	// Each stage is timed from its own beginning: a machine that is busy starting shows them late, but all of them.
	useEffect(() => {
		const { lasts, next } = STAGES[stage];
		const timer = setTimeout(() => (next ? setStage(next) : complete()), lasts);
		return () => clearTimeout(timer);
	}, [stage]);

	const reached = ORDER.indexOf(phase) + 1;
	const isOffline = timedOut && !navigator.onLine; // a busy computer takes its time, too
	const text = isOffline
		? t("splash.continuingOffline")
		: (message ?? t(PHASES[phase] ?? "splash.preparing"));
	const lit = Math.round((WAVE.length * reached) / ORDER.length);
	return (
		<main className="splash">
			{stage !== "product" && (
				<MakerTiles stagger={110} className={classes(stage === "handover" && "is-leaving")} />
			)}
			{stage === "product" && (
				<div className="product">
					<div className="glow">
						<Mark size={168} label={t("common.appName")} />
					</div>
					<div className="wave" aria-hidden="true">
						{WAVE.map(({ level, delay }, index) => (
							<i
								key={delay}
								className={index < lit ? "on" : undefined}
								style={{ "--level": level, "--delay": `${delay}ms` } as CSSProperties}
							/>
						))}
					</div>
					<p aria-hidden="true">{text}</p>
					<div className="phases" aria-hidden="true">
						{ORDER.map((name, index) => (
							<i key={name} className={index < reached ? "on" : undefined} />
						))}
					</div>
				</div>
			)}
			<p className="visually-hidden" role="status">
				{`${t("common.appName")} — ${text}`}
			</p>
		</main>
	);
}
