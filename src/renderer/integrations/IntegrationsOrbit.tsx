/*
 * Draws a ring of app tiles around the mark as a single picture. Screen readers get one label for
 * the whole, and the list is hidden from them. Each tile carries its index as `--n`, from 0 to 4,
 * for styles to place it by.
 */
import type { CSSProperties } from "react";
import { useTranslation } from "react-i18next";
import { Mark } from "#renderer/ui/Icon.tsx";
import { ServiceTile } from "./ServiceTile.tsx";

const ORBIT_APPS = ["Notion", "Slack", "Claude", "Cursor", "ChatGPT"];

/** A picture: the apps go round the raven. */
export function IntegrationsOrbit() {
	const { t } = useTranslation();
	return (
		<div className="orbit" role="img" aria-label={t("integrations.orbit.ariaLabel")}>
			<Mark size={28} />
			<ul aria-hidden="true">
				{ORBIT_APPS.map((name, place) => (
					<li key={name} style={{ "--n": place } as CSSProperties}>
						<ServiceTile name={name} size="sm" isAlone />
					</li>
				))}
			</ul>
		</div>
	);
}
