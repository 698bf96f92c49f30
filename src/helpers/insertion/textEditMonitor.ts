/** Corrections of a pasted text aren't watched yet. */
export class TextEditMonitor {
	captureTargetPid(): void {}
	stopMonitoring(): void {}
}
