import "./snippet.css";
import { Check, Copy } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { settle } from "#utils/lib/settle.ts";
import { IconButton } from "./IconButton.tsx";
import { useToast } from "./toasts/ToastProvider.tsx";
import { useMomentary } from "./useMomentary.ts";

const COPIED_MS = 2000;

interface CopyableSnippetProps {
	code: string;
	/** Above it, what it is for. */
	label?: string;
	copyLabel?: string;
}
/** Something to take along as it stands, such as lines for a terminal: one click selects it, the button copies it. */
export function CopyableSnippet({ code, label, copyLabel }: CopyableSnippetProps) {
	const { t } = useTranslation();
	const [isCopied, setIsCopied] = useMomentary(false, COPIED_MS);
	const { toast } = useToast();
	const copy = async () => {
		const { success } = await settle(bridge.writeClipboard(code));
		setIsCopied(success);
		if (success) return;
		toast({
			title: t("developerSection.toasts.copyFailed.title"),
			description: t("developerSection.toasts.copyFailed.description"),
			variant: "destructive",
		});
	};
	return (
		<>
			{label && <span className="text-sm text-muted">{label}</span>}
			<div className="snippet">
				<code>{code}</code>
				<IconButton
					icon={isCopied ? Check : Copy}
					label={isCopied ? t("common.copied") : (copyLabel ?? t("common.copy"))}
					onClick={() => void copy()}
				/>
			</div>
		</>
	);
}
