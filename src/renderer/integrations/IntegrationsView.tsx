import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";
import { View } from "#renderer/ui/View.tsx";
import type { IntegrationListItem } from "#types/integrations.ts";
import { IntegrationCard } from "./IntegrationCard.tsx";
import { IntegrationConnectDialog } from "./IntegrationConnectDialog.tsx";
import { IntegrationsOrbit } from "./IntegrationsOrbit.tsx";
import { LocalMcpServerCard } from "./LocalMcpServerCard.tsx";
import { refreshIntegrations, useIntegrations } from "./useIntegrations.ts";

/** What Corvalen works with. */
export default function IntegrationsView() {
	const { t } = useTranslation();
	const { items, isLoading } = useIntegrations();
	const [connecting, setConnecting] = useState<IntegrationListItem | null>(null);
	useEffect(() => void refreshIntegrations(), []); // a note that couldn't be sent tells nobody
	const apps = items.filter(({ surface }) => surface === "generic");
	return (
		<View
			title={t("integrations.title")}
			description={t("integrations.description")}
			end={<IntegrationsOrbit />}
		>
			{isLoading && <Skeleton rows={2} />}
			{apps.length > 0 && (
				<div className="grid gap-3">
					<SectionLabel>{t("integrations.sections.apps")}</SectionLabel>
					{apps.map((item) => (
						<IntegrationCard
							key={item.slug}
							item={item}
							onConnect={setConnecting}
							onChanged={refreshIntegrations}
						/>
					))}
				</div>
			)}
			<div className="mt-6 grid gap-3">
				<SectionLabel>{t("integrations.sections.mcp")}</SectionLabel>
				<LocalMcpServerCard />
			</div>
			{connecting && (
				<IntegrationConnectDialog
					item={connecting}
					onClose={() => setConnecting(null)}
					onConnected={() => void refreshIntegrations()}
				/>
			)}
		</View>
	);
}

const SectionLabel = ({ children }: { children: string }) => <h2 className="font-semibold">{children}</h2>;
