/*
 * Draws the microphone button: the state picks the picture inside and is also put on the element
 * for the styles, while handlers and labels come from the caller.
 */
import "./overlay.css";
import type { ComponentPropsWithRef } from "react";
import { MicPixelIcon, ProcessingIndicator, RecordingIndicator } from "./indicators.tsx";
import type { MicState } from "./micTip.ts";

const CONTENT: Record<MicState, () => React.ReactNode> = {
	idle: () => <MicPixelIcon />,
	hover: () => <MicPixelIcon />,
	conversation: () => <RecordingIndicator />,
	recording: () => <RecordingIndicator />,
	processing: () => <ProcessingIndicator />,
};

/** Its size comes from the column around it. While processing it still takes clicks. */
export function OverlayMicButton({ state, ...rest }: { state: MicState } & ComponentPropsWithRef<"button">) {
	// Class and data-state stand after the spread, so a caller can't replace them.
	return (
		<button type="button" {...rest} className="mic" data-state={state}>
			{CONTENT[state]()}
		</button>
	);
}
