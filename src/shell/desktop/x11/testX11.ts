import type { Desktop } from "#shell/desktop/desktop.ts";
import type { TestDesktop } from "#testing/testDesktop.ts";
import type { Log } from "#utils/lib/log.ts";
import { createX11Desktop } from "./createX11Desktop.ts";

/** The desktop under test. Anything it complains of fails the test that caused it. */
export function startX11(
	machine: { env: Pick<TestDesktop["env"], "DISPLAY"> },
	onLost = () => {},
): Promise<Desktop> {
	const fail = (message: string, meta?: unknown) => {
		throw new Error(`${message}: ${JSON.stringify(meta)}`);
	};
	const log: Log = { trace() {}, debug() {}, info() {}, warn: fail, error: fail };
	return createX11Desktop({ display: machine.env.DISPLAY, log, onLost });
}
