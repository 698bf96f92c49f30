/*
 * Draws the card of one integration and carries out what is pressed on it. The `item` decides
 * which parts appear: a badge for one that is still to come, a button or a note for one that isn't
 * connected, and destination, footer and last error for one that is. Changes go out through
 * `bridge`, and then `onChanged` has the list read again. The card thus follows the `item` it is
 * given and keeps only passing state of its own, such as the listed destinations or a switch just
 * pressed.
 */
import "#renderer/ui/rows.css";
import { Check, TriangleAlert, Unplug } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Badge, Spinner } from "#renderer/ui/Marks.tsx";
import { SettingRow, ToggleRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { IntegrationListItem, PushTarget } from "#types/integrations.ts";
import { settle } from "#utils/lib/settle.ts";
import { ServiceTile } from "./ServiceTile.tsx";
import { useServiceText } from "./useServiceText.ts";

interface IntegrationCardProps {
	item: IntegrationListItem;
	/**
	 * The card connects nothing itself, it only hands over its item.
	 */
	onConnect: (item: IntegrationListItem) => void;
	/** The list is to be read again. */
	onChanged: () => Promise<unknown>;
}
/** An integration: what it is, whether it is connected, and where notes go. */
export function IntegrationCard({ item, onConnect, onChanged }: IntegrationCardProps) {
	const { t } = useTranslation();
	const { title, text } = useServiceText(item);
	const isComing = item.status === "coming_soon";
	// "Coming soon" wins over a stored connection: such an item shows neither Disconnect nor a
	// destination, even with `connected` true.
	const isConnected = item.connected && !isComing;
	return (
		<article className="panel" aria-label={title}>
			<div className="setting app">
				<div className="cluster">
					<ServiceTile name={title} isDimmed={isComing} />
					<div className="grow">
						<span className="cluster">
							<b className="font-semibold">{title}</b>
							{isComing && <Badge>{t("integrations.common.comingSoon")}</Badge>}
						</span>
						<small>{text("description")}</small>
						{isConnected && item.accountLabel && (
							<small className="text-foreground!">{item.accountLabel}</small>
						)}
					</div>
				</div>
				{isConnected && (
					<>
						<Badge tone="success">
							<Icon of={Check} size="sm" />
							{t("integrations.common.connected")}
						</Badge>
						<Disconnect slug={item.slug} title={title} onChanged={onChanged} />
					</>
				)}
				{!isConnected && !isComing && !item.isUnavailable && (
					<Button size="sm" onClick={() => onConnect(item)}>
						{t("integrations.common.connect")}
					</Button>
				)}
			</div>
			{!isConnected && !isComing && item.isUnavailable && (
				<div className="setting muted small">{t("integrations.common.oauthNotConfigured")}</div>
			)}
			{isConnected && item.capabilities.includes("push-note") && (
				<>
					<Destination key={item.slug} item={item} onChanged={onChanged} />
					<Footer item={item} onChanged={onChanged} />
				</>
			)}
			{isConnected && item.lastError && (
				<div className="setting trouble">
					<Icon of={TriangleAlert} />
					<span>{text(`errors.${item.lastError}`) ?? text("errors.generic") ?? item.lastError}</span>
				</div>
			)}
		</article>
	);
}

type RowProps = Pick<IntegrationCardProps, "item" | "onChanged">;

/**
 * Lets the user pick where notes go, from a list that is fetched once for each `slug`.
 */
function Destination({ item: { slug, targetId }, onChanged }: RowProps) {
	const { t } = useTranslation();
	// Null while the answer is awaited, which shows the spinner. An empty list means that there is
	// nothing to choose, and a failed request ends there too.
	const [targets, setTargets] = useState<PushTarget[] | null>(null);
	useEffect(() => {
		// An answer that comes after the card has gone, or after `slug` has changed, must not fill
		// the list with another service's targets.
		let isGone = false;
		void settle(bridge.integrationsListTargets(slug)).then((listed) => {
			if (!isGone) setTargets(listed.success ? listed.targets : []);
		});
		return () => {
			isGone = true;
		};
	}, [slug]);
	const choose = async (id: string) => {
		// The name is sent along with the id, or null if the id isn't among the listed targets.
		const name = targets?.find((target) => target.id === id)?.name ?? null;
		await settle(bridge.integrationsSetTarget(slug, id, name));
		await onChanged();
	};
	const label = t("integrations.common.destination");
	// The stored target counts only while the list still has it. With `targetId` "gone" and "C1"
	// as the only target, nothing is selected and the placeholder asks for a choice.
	return (
		<SettingRow label={label} description={t("integrations.common.destinationDescription")}>
			{!targets && (
				<span role="status" aria-label={t("integrations.common.connecting")}>
					<Spinner />
				</span>
			)}
			{targets?.length === 0 && (
				<span className="muted small">{t("integrations.common.noDestinations")}</span>
			)}
			{targets && targets.length > 0 && (
				<Select
					className="w-48"
					value={targets.some(({ id }) => id === targetId) ? (targetId ?? "") : ""}
					options={targets.map(({ id, name }) => ({ value: id, label: name }))}
					placeholder={t("integrations.common.selectDestination")}
					emptyText={t("integrations.common.noDestinations")}
					onChange={(id) => void choose(id)}
				/>
			)}
		</SettingRow>
	);
}

/**
 * A switch that moves at once and then gives way to what the list says. If `footerEnabled` is true
 * and the user turns it off, `chosen` is false and the switch shows off. Should saving fail, the
 * list still says true, and clearing `chosen` turns the switch on again.
 */
function Footer({ item: { slug, footerEnabled }, onChanged }: RowProps) {
	const { t } = useTranslation();
	/** What was just chosen, until the list says so too. */
	const [chosen, setChosen] = useState<boolean | null>(null);
	const change = async (isOn: boolean) => {
		setChosen(isOn);
		await settle(bridge.integrationsSetFooter(slug, isOn));
		await onChanged();
		// Only after the list was read: cleared earlier, the switch would jump back to the old
		// value for a moment.
		setChosen(null);
	};
	return (
		<ToggleRow
			label={t("integrations.common.footer")}
			description={t("integrations.common.footerDescription")}
			checked={chosen ?? footerEnabled}
			onChange={(isOn) => void change(isOn)}
		/>
	);
}

interface DisconnectProps extends Pick<IntegrationCardProps, "onChanged"> {
	slug: string;
	title: string;
}
/**
 * Asks before it disconnects. While the request runs, a busy button without a click handler takes
 * the place of the icon, so a second request can't be started from here.
 */
function Disconnect({ slug, title, onChanged }: DisconnectProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	const [isBusy, setIsBusy] = useState(false);
	const disconnect = async () => {
		setIsBusy(true);
		const result = await settle(bridge.integrationsDisconnect(slug));
		setIsBusy(false);
		if (!result.success) toast({ title: t("common.error"), variant: "destructive" });
		// Also after a failure, so that the card shows what is really connected.
		await onChanged();
	};
	const ask = () =>
		showConfirmDialog({
			title: t("integrations.common.disconnectConfirm", { name: title }),
			description: t("integrations.common.disconnectDescription"),
			confirmText: t("integrations.common.disconnect"),
			variant: "destructive",
			onConfirm: () => void disconnect(),
		});
	// The dialog stands beside the two buttons, not inside the choice between them, so it stays
	// mounted when they change places.
	return (
		<>
			{isBusy ? (
				<Button size="sm" look="quiet" isBusy aria-label={t("integrations.common.disconnect")} />
			) : (
				<IconButton icon={Unplug} label={t("integrations.common.disconnect")} onClick={ask} />
			)}
			<ConfirmDialog {...confirmDialog} onClose={hideConfirmDialog} />
		</>
	);
}
