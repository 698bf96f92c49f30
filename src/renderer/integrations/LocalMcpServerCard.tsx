import "#renderer/ui/monoBox.css";
import "#renderer/ui/rows.css";
import { ArrowRight, Check, Copy, Eye, EyeOff, RefreshCw, TriangleAlert } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Icon, Mark } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import type { McpServerStatus } from "#types/integrations.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { ServiceTile } from "./ServiceTile.tsx";

const NOTICE_MS = 2000;

/** The server through which other programs on this computer read notes. It shows what the last status says. */
export function LocalMcpServerCard() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	const [status, setStatus] = useState<McpServerStatus | null>(null);
	const [isLoading, setIsLoading] = useState(true);
	const [isToggling, setIsToggling] = useState(false);
	const [shownKey, setShownKey] = useState<string | null>(null);
	const [copied, setCopied] = useMomentary<"key" | "config" | null>(null, NOTICE_MS);

	const read = useCallback(async () => {
		const answer = await settle(bridge.mcpServerGetStatus());
		if (answer.success) setStatus(answer);
		setIsLoading(false);
	}, []);
	useEffect(() => {
		inBackground(logger, "The state of the MCP server", read);
		return bridge.onMcpServerStatusChanged((next) => {
			setStatus(next);
			setShownKey(null);
		});
	}, [read]);

	const fail = (code: string | undefined, text: string) => {
		const title = code === "NO_SECURE_STORAGE" ? t("integrations.localMcp.noSecureStorage") : text;
		toast({ title, variant: "destructive" });
	};
	const toggle = async (isOn: boolean) => {
		setIsToggling(true);
		const answer = await settle(bridge.mcpServerSetEnabled(isOn));
		if (!answer.success) fail(answer.code, t("integrations.localMcp.errors.toggleFailed"));
		await read();
		setIsToggling(false);
	};
	const readKey = async () => {
		const answer = await settle(bridge.mcpServerGetKey());
		return answer.success ? answer.key : null;
	};
	const readConfig = async () => {
		const answer = await settle(bridge.mcpServerGetConfigSnippet());
		return answer.success ? answer.snippet : null;
	};
	const reveal = async () => {
		const key = await readKey();
		if (key) setShownKey(key);
		else fail(undefined, t("integrations.localMcp.errors.keyUnavailable"));
	};
	const copy = async (what: "key" | "config") => {
		const text = await (what === "key" ? readKey() : readConfig());
		const written = text ? await settle(bridge.writeClipboard(text)) : null;
		if (!written?.success) return fail(undefined, t("integrations.localMcp.errors.keyUnavailable"));
		setCopied(what);
		toast({ title: t(`integrations.localMcp.${what}.copied`), variant: "success", duration: NOTICE_MS });
	};
	const regenerate = async () => {
		const answer = await settle(bridge.mcpServerRegenerateKey());
		if (!answer.success) return fail(answer.code, t("integrations.localMcp.errors.regenerateFailed"));
		setShownKey(null);
		toast({ title: t("integrations.localMcp.key.regenerated"), variant: "success" });
		await read();
	};
	const askToRegenerate = () =>
		showConfirmDialog({
			title: t("integrations.localMcp.key.regenerateConfirm.title"),
			description: t("integrations.localMcp.key.regenerateConfirm.description"),
			confirmText: t("integrations.localMcp.key.regenerate"),
			cancelText: t("integrations.localMcp.key.regenerateConfirm.cancel"),
			variant: "destructive",
			onConfirm: () => void regenerate(),
		});

	const title = t("integrations.localMcp.title");
	const isEnabled = status?.enabled ?? false;
	const canStore = status?.secureStorageAvailable ?? true;
	return (
		<article className="panel mcp" aria-label={title}>
			<div className="setting">
				<div>
					<div className="cluster mb-2.5 gap-1.5">
						<ServiceTile name={t("common.appName")} size="sm" isAlone>
							<Mark size={16} className="text-primary" />
						</ServiceTile>
						<Icon of={ArrowRight} size="sm" className="mx-0.5 text-faint" />
						{["Claude", "ChatGPT", "Cursor"].map((name) => (
							<ServiceTile key={name} name={name} size="sm" isAlone />
						))}
					</div>
					<b className="font-semibold">{title}</b>
					<small>{t("integrations.localMcp.description")}</small>
					<small>{t("integrations.localMcp.untrustedContent")}</small>
				</div>
				<Toggle
					aria-label={title}
					checked={isEnabled}
					isBusy={isToggling}
					disabled={isLoading || !canStore}
					onChange={(isOn) => void toggle(isOn)}
				/>
			</div>
			{!canStore && (
				<div className="setting trouble">
					<Icon of={TriangleAlert} />
					<span>{t("integrations.localMcp.noSecureStorage")}</span>
				</div>
			)}
			{status && isEnabled && (
				<div className="setting min-h-0! py-2.5!">
					<span className="cluster" role="status">
						<Dot tone={status.running ? "success" : "plain"} />
						{status.running && status.port
							? t("integrations.localMcp.status.running", { port: status.port })
							: t("integrations.localMcp.status.stopped")}
					</span>
				</div>
			)}
			{isEnabled && status?.hasKey && (
				<div className="setting">
					<span className="flex-none!">{t("integrations.localMcp.key.label")}</span>
					<span className="cluster ms-auto min-w-0 gap-1">
						<code className="mono-box select-text">{shownKey ?? status.maskedKey}</code>
						<IconButton
							icon={shownKey ? EyeOff : Eye}
							label={t(`integrations.localMcp.key.${shownKey ? "hide" : "reveal"}`)}
							onClick={() => (shownKey ? setShownKey(null) : void reveal())}
						/>
						<IconButton
							icon={copied === "key" ? Check : Copy}
							label={t("integrations.localMcp.key.copy")}
							onClick={() => void copy("key")}
						/>
					</span>
				</div>
			)}
			{isEnabled && status?.configSnippet && (
				<div className="setting flex-wrap gap-y-2.5!">
					<div>
						{t("integrations.localMcp.config.label")}
						<small>{t("integrations.localMcp.config.description")}</small>
					</div>
					<IconButton
						icon={copied === "config" ? Check : Copy}
						label={t("integrations.localMcp.config.copy")}
						onClick={() => void copy("config")}
					/>
					{/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard */}
					<pre className="mono-box scroll w-full whitespace-pre! select-text" tabIndex={0}>
						{status.configSnippet}
					</pre>
				</div>
			)}
			{isEnabled && status?.hasKey && (
				<div className="setting">
					<div>
						<Button size="sm" icon={RefreshCw} onClick={askToRegenerate}>
							{t("integrations.localMcp.key.regenerate")}
						</Button>
					</div>
				</div>
			)}
			<ConfirmDialog {...confirmDialog} onClose={hideConfirmDialog} />
		</article>
	);
}
