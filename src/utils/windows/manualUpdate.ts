/** Whether people install an update themselves, with the help of a guide. */
export const shouldUseManualUpdate = ({
	platform,
	enabled,
	downloadEnabled,
}: {
	platform: string;
	enabled: boolean;
	downloadEnabled: boolean;
}): boolean => !downloadEnabled || (enabled && platform === "darwin");
