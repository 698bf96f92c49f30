/*
 * Shows the application's name and version and links to the notices and legal pages. Links open
 * through the bridge, with useOpener taking the promise of each request.
 */
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import { useOpener } from "./useOpener.ts";

const text = "settingsPage.about";

export function AboutSection({ appVersion }: { appVersion: string }) {
	const { t } = useTranslation();
	const open = useOpener();
	const { termsUrl, privacyUrl } = bridge.getBuildSettings();
	// The keys serve twice, as the choice of address and as the end of the text key. A page whose
	// address is empty in the build settings gets no link, while the third-party notices are
	// always offered.
	const pages = { terms: termsUrl, privacy: privacyUrl };
	return (
		<SettingGroup id="settings-about" title={t(`${text}.title`)} description={t(`${text}.description`)}>
			<div className="setting">
				<div>
					<b className="font-semibold">{t("common.appName")}</b>{" "}
					{appVersion && <span className="text-muted tabular-nums">v{appVersion}</span>}
					<small>{t(`${text}.attribution`)}</small>
				</div>
			</div>
			<div className="flex flex-wrap gap-x-5 gap-y-1 border-t border-border px-4 py-3">
				<LinkButton onClick={() => void open(bridge.openThirdPartyNotices())}>
					{t(`${text}.thirdPartyNotices`)}
				</LinkButton>
				{(["terms", "privacy"] as const)
					.filter((page) => pages[page])
					.map((page) => (
						<LinkButton key={page} onClick={() => void open(bridge.openExternal(pages[page]))}>
							{t(`${text}.${page}`)}
						</LinkButton>
					))}
			</div>
		</SettingGroup>
	);
}
