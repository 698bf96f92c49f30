/** New versions aren't looked for yet. */
export class UpdateManager {
	checkForUpdatesOnStartup(): void {}
	cleanup(): void {}
}
