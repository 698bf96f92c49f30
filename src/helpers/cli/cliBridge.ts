export class CliBridge {
	constructor(_hub: unknown) {}
	async start(): Promise<void> {}
	async stop(): Promise<void> {}
}
