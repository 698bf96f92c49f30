/*
 * Asks the main side for the state of the paste tools and shows what was found, with a button to
 * ask again. The outer component owns the status and the asking; it passes both to one of two
 * views, a short NixOS page with a snippet to copy, or a checklist whose failing items open a
 * guide. A recheck replaces the status, and the views work everything out from it anew.
 */
import { Check, RefreshCw, X } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { NIXOS_MODULE_SNIPPET } from "#config/pasteGuides.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { CopyableSnippet } from "#renderer/ui/CopyableSnippet.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import { useText } from "#renderer/ui/useText.ts";
import type { YdotoolStatus } from "#types/diagnostics.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { type WaylandChecklistItem, waylandChecklist } from "#utils/settings/waylandChecklist.ts";
import { PasteGuideDialog } from "./PasteGuideDialog.tsx";

const text = "settingsPage.general.waylandPaste";

/**
 * Both views take the same props, which lets the outer component pick one by a variable.
 */
interface SetupProps {
	status: YdotoolStatus;
	onRecheck: () => void;
}
/** What is still missing for text to be pasted on Wayland. It only tells: nothing on the machine is changed. */
export function WaylandPasteSetup() {
	const { t } = useTranslation();
	const { showWaylandPasteSetup } = usePlatformCapabilities().capabilities.permissions;
	// Null until the first answer. A recheck leaves the old status in place, so the group doesn't
	// vanish while it runs.
	const [status, setStatus] = useState<YdotoolStatus | null>(null);
	// Kept the same between renders because the effect depends on it. A new function each time
	// would ask again after every answer, and each answer causes a render.
	const check = useCallback(
		() =>
			inBackground(logger, "Looking for paste tools", async () => setStatus(await bridge.getYdotoolStatus())),
		[],
	);
	useEffect(() => {
		if (showWaylandPasteSetup) check();
	}, [showWaylandPasteSetup, check]);
	// Stands below the hooks, which have to run in the same order at each render.
	if (!showWaylandPasteSetup || !status) return null;
	const Setup = status.isNixOS ? NixosPasteSetup : WaylandPasteChecklist;
	return (
		<SettingGroup title={t(`${text}.title`)} description={t(`${text}.description`)}>
			<Setup status={status} onRecheck={check} />
		</SettingGroup>
	);
}

const Mark = ({ ok }: { ok: boolean }) => (
	<Icon of={ok ? Check : X} className={ok ? "text-success" : "text-destructive"} />
);

function WaylandPasteChecklist({ status, onRecheck }: SetupProps) {
	const t = useText();
	// Holds the item itself, not its key, so an open guide keeps the steps it was opened with when
	// a new status arrives.
	const [guide, setGuide] = useState<WaylandChecklistItem | null>(null);
	const items = waylandChecklist(status);
	// One line replaces the checklist when nothing is missing. An empty list counts as that too,
	// since `every` is true of it.
	if (items.every(({ ok }) => ok))
		return (
			<div className="setting">
				<span className="flex items-center gap-3">
					<Mark ok />
					{t(`${text}.allGoodDesc`)}
				</span>
				<IconButton icon={RefreshCw} label={t(`${text}.recheck`)} onClick={onRecheck} />
			</div>
		);
	return (
		<>
			{items.map((item) => {
				// As in the guide, a string name is shown literally and any other is translated.
				// The button's label for screen readers repeats the name, because several rows may
				// carry a button with the same words.
				const { key, name, ok, desc, note } = item;
				return (
					<div key={key} className="setting">
						<div className="flex gap-3">
							<Mark ok={ok} />
							<div className="min-w-0">
								{typeof name === "string" ? name : t(name.text)}
								<small>{t(desc)}</small>
								{note && <small className="text-warning!">{t(note)}</small>}
							</div>
						</div>
						{!ok && (
							<Button
								size="sm"
								aria-label={`${t(`${text}.guide.open`)}: ${typeof name === "string" ? name : t(name.text)}`}
								onClick={() => setGuide(item)}
							>
								{t(`${text}.guide.open`)}
							</Button>
						)}
					</div>
				);
			})}
			<div className="setting">
				<Button size="sm" icon={RefreshCw} className="flex-none!" onClick={onRecheck}>
					{t(`${text}.recheck`)}
				</Button>
			</div>
			{guide && <PasteGuideDialog item={guide} onClose={() => setGuide(null)} />}
		</>
	);
}

/**
 * Shows the same snippet whatever was found; the three marks only inform, and the recheck is
 * offered even when all of them are fine.
 */
function NixosPasteSetup({ status, onRecheck }: SetupProps) {
	const { t } = useTranslation();
	// The keys are drawn as labels without translation, in the order in which they stand here.
	const found = {
		ydotool: status.hasYdotool,
		"/dev/uinput": status.hasUinput,
		ydotoold: status.daemonRunning,
	};
	return (
		<div className="grid gap-3.5 p-4">
			<p>{t(`${text}.nixos.intro`)}</p>
			<p className="flex flex-wrap gap-x-4 text-sm text-muted">
				{t(`${text}.nixos.detected`)}:
				{Object.entries(found).map(([name, ok]) => (
					<SetupCheck key={name} ok={ok} label={name} />
				))}
			</p>
			<div className="grid gap-1.5">
				<b className="font-semibold">{t(`${text}.nixos.manualTitle`)}</b>
				<span className="text-sm text-muted">{t(`${text}.nixos.manualDesc`)}</span>
				<CopyableSnippet code={NIXOS_MODULE_SNIPPET} />
			</div>
			<p className="text-sm text-muted">{t(`${text}.nixos.rebuildNote`)}</p>
			<LinkButton className="justify-self-start" onClick={onRecheck}>
				{t(`${text}.recheck`)}
			</LinkButton>
		</div>
	);
}

const SetupCheck = ({ ok, label }: { ok: boolean; label: string }) => (
	<span className="inline-flex items-center gap-1.5 font-mono text-xs text-foreground">
		<Mark ok={ok} />
		{label}
	</span>
);
