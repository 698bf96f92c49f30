import "./hotkeys.css";
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { Icon } from "#renderer/ui/Icon.tsx";

/** Why a hotkey wasn't taken. It stands below the control and is read out. */
export const Refusal = ({ children }: { children: ReactNode }) => (
	<p className="refusal" role="alert">
		<Icon of={TriangleAlert} size="sm" />
		{children}
	</p>
);
