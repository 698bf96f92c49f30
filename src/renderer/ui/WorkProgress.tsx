import { Pause, Play, X } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { IconButton } from "./IconButton.tsx";
import { Progress } from "./Marks.tsx";

interface WorkProgressProps {
	title: string;
	/** How far, how fast, how long. */
	detail?: ReactNode;
	/** None while nobody knows. */
	percent?: number | null;
	isPaused?: boolean;
	/** What can't be paused or given up leaves them out. */
	onPause?: () => void;
	onResume?: () => void;
	onCancel?: () => void;
}
/** Work that takes a while, and what can be done about it. */
export function WorkProgress(props: WorkProgressProps) {
	const { title, detail, percent, isPaused, onPause, onResume, onCancel } = props;
	const { t } = useTranslation();
	const known = typeof percent === "number";
	return (
		<div className="grid gap-1">
			<div className="flex min-h-7 items-center gap-2">
				<b className="truncate font-semibold">{title}</b>
				<span className="num truncate text-sm text-muted">{detail}</span>
				<span className="num ms-auto text-sm font-semibold">{known && `${Math.round(percent)}%`}</span>
				{isPaused
					? onResume && <IconButton icon={Play} label={t("common.resume")} onClick={onResume} />
					: onPause && <IconButton icon={Pause} label={t("statusBar.downloadPause")} onClick={onPause} />}
				{onCancel && <IconButton icon={X} label={t("common.cancel")} onClick={onCancel} />}
			</div>
			<Progress label={title} percent={isPaused && !known ? 0 : percent} />
		</div>
	);
}
