import { randomInt } from "node:crypto";
import { type EngineNeeds, EngineProcess, type EngineProgram, PortTaken } from "./engineProcess.ts";
import { findAvailablePort } from "./ports.ts";

/** Each costs a load of the model. */
const ATTEMPTS = 5;

/**
 * Starts a server of ours and answers once it is ready, on a port that it has for itself. It takes the port only after
 * it has loaded its model, and whoever was faster would get what the user says.
 */
export async function startEngine(
	program: EngineProgram,
	needs: EngineNeeds,
	cancelled: AbortSignal,
): Promise<EngineProcess> {
	let port = await findAvailablePort(...program.ports);
	for (let attempt = 1; ; attempt++) {
		cancelled.throwIfAborted();
		const engine = new EngineProcess(program, port, needs);
		try {
			await engine.waitForReady(cancelled);
			return engine;
		} catch (error) {
			await engine.stop();
			if (!(error instanceof PortTaken) || attempt === ATTEMPTS) throw error;
			needs.log.info(`${program.title} starts again on another port`, { port }, program.name);
			const [first, last] = program.ports;
			// Two applications that have met on a port would meet again on the next one.
			port = await findAvailablePort(randomInt(first, last + 1), last);
		}
	}
}
