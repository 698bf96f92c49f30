/*
 * Turns the result of a check for paste tools into one banner, or into nothing on macOS. The cases
 * are tried in order: no result yet, macOS, ready, and last something missing, so the last part
 * can count on `available` being false. There a recommended tool brings its commands and, on
 * Wayland, a note, while without one the clipboard is described instead. Both end with the button
 * that asks the caller to check again.
 */
import "#renderer/ui/monoBox.css";
import { Check, ClipboardPaste, RefreshCw } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { pasteToolCommands } from "#config/pasteGuides.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import type { PasteToolsResult } from "#types/platform.ts";

interface PasteToolsInfoCardProps {
	pasteToolsInfo: PasteToolsResult | null;
	isChecking: boolean;
	onCheck: () => void;
}
/** How text gets into other programs on this machine, or what is missing for it. */
export function PasteToolsInfoCard({ pasteToolsInfo: info, isChecking, onCheck }: PasteToolsInfoCardProps) {
	const { t } = useTranslation();
	if (!info)
		return (
			<Panel title={t("pasteToolsInfo.title")} tone="quiet">
				{t("pasteToolsInfo.checking")}
			</Panel>
		);
	if (info.platform === "darwin") return null;
	// Windows counts as ready whatever `available` says.
	if (info.platform === "win32" || info.available)
		return (
			<Panel title={t("pasteToolsInfo.readyTitle")}>
				{info.platform === "win32" ? t("pasteToolsInfo.windowsReady") : <MethodInUse info={info} />}
			</Panel>
		);
	const { recommendedInstall: tool, isWayland } = info;
	return (
		<Panel
			tone="warning"
			title={t(tool ? "pasteToolsInfo.optionalEnableTitle" : "pasteToolsInfo.waylandClipboardTitle")}
		>
			{tool ? (
				<>
					<p>
						{t("pasteToolsInfo.installPrefix")} <Code>{tool}</Code>:
					</p>
					<pre className="mono-box bg-surface! text-foreground! select-text">
						{pasteToolCommands(tool).map(({ system, command }) => (
							<Fragment key={system}>
								<span className="text-muted">{t(`pasteToolsInfo.installCommands.${system}`)}</span>
								{`\n${command}\n`}
							</Fragment>
						))}
					</pre>
					{isWayland && (
						<p>{t(`pasteToolsInfo.${tool === "wtype" ? "noteXwaylandAlso" : "noteXwaylandOnly"}`)}</p>
					)}
					<p>{t("pasteToolsInfo.withoutToolPrefix")}</p>
				</>
			) : (
				<p>{t("pasteToolsInfo.waylandClipboardDescription")}</p>
			)}
			<Button size="sm" icon={RefreshCw} isBusy={isChecking} className="justify-self-end" onClick={onCheck}>
				{t(isChecking ? "pasteToolsInfo.recheckChecking" : "pasteToolsInfo.recheck")}
			</Button>
		</Panel>
	);
}

function MethodInUse({ info }: { info: PasteToolsResult }) {
	const { t } = useTranslation();
	// A result without a method is shown as xdotool. On Wayland that also brings the text about
	// XWayland apps, while `wtype` there, or xdotool on X11, is called ready.
	const method = info.method ?? "xdotool";
	const reachesOnlySome = info.isWayland && method === "xdotool";
	return (
		<>
			{t("pasteToolsInfo.usingMethodPrefix")} <Code>{method === "xtest" ? "built-in (XTest)" : method}</Code>{" "}
			{t(reachesOnlySome ? "pasteToolsInfo.xwaylandAppsOnly" : "pasteToolsInfo.methodReady")}
		</>
	);
}

const Code = ({ children }: { children: string }) => (
	<code className="rounded-xs bg-surface px-1 font-mono text-xs">{children}</code>
);

interface PanelProps {
	title: string;
	tone?: "quiet" | "warning";
	children: ReactNode;
}
/**
 * Leaving out the tone means that things are ready and gives the check mark; "quiet" and "warning"
 * both show the clipboard.
 */
const Panel = ({ title, tone, children }: PanelProps) => (
	<Banner icon={tone ? ClipboardPaste : Check} tone={tone}>
		<div className="grid gap-1.5">
			<b className="font-semibold">{title}</b>
			{children}
		</div>
	</Banner>
);
