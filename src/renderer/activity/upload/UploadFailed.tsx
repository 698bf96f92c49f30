/*
 * Shows why an upload failed and offers the ways out. Retry calls upload.transcribe, which accepts
 * the error stage and takes the file from it, while the cross and the other button both reset the
 * store to idle and so let go of the file.
 */
import { CircleAlert, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { upload } from "./uploadStore.ts";

/** The file is kept. */
export function UploadFailed({ message }: { message: string }) {
	const { t } = useTranslation();
	return (
		<>
			<Banner
				icon={CircleAlert}
				tone="danger"
				className="wrap-anywhere"
				actions={<IconButton icon={X} label={t("common.close")} onClick={upload.reset} />}
			>
				{message}
			</Banner>
			<div className="mt-4 flex gap-2">
				<Button look="primary" onClick={() => void upload.transcribe()}>
					{t("notes.upload.retry")}
				</Button>
				<Button look="quiet" onClick={upload.reset}>
					{t("notes.upload.startOver")}
				</Button>
			</div>
		</>
	);
}
