import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";

/** Made at the start, in the data folder. */
export const INSTANCE_SOCKET = "instance.socket";
/** A busy computer needs seconds to start the helper, and a link that was opened would be lost with it. */
const HAND_OVER_LIMIT_MS = 60_000;
/** Nobody listens, but what a crash left can't be removed: the disk is read-only. */
const LEFT_FOR_GOOD = 2;
/**
 * Connecting can't be waited for in one go here, so that a helper process does it. It removes what a crash left. Whoever
 * closes the line without an answer has ended before it read anything: a second try shows what is left of it.
 */
const HAND_OVER = `
	const tell = (isLast) => {
		const socket = require("node:net").connect(process.argv[1], () => socket.end(process.argv[2]));
		socket.on("data", () => process.exit(0));
		socket.on("error", ({ code }) => {
			if (code === "ECONNREFUSED") try {
				require("node:fs").rmSync(process.argv[1], { force: true });
			} catch {
				process.exit(${LEFT_FOR_GOOD});
			}
		});
		socket.on("close", () => isLast ? process.exit(1) : tell(true));
	};
	tell(false);`;

/** The first process of a data folder listens here; a second one tells it its command line. */
export class InstanceLock {
	private server: Server | null = null;
	private folder = "";

	constructor(
		private readonly platform: string,
		private readonly onSecond: (argv: string[]) => void,
	) {}

	/** False: another process has the lock and knows our command line. */
	take(dataPath: string, argv: string[]): boolean {
		mkdirSync(dataPath, { recursive: true, mode: 0o700 });
		const pipe = `\\\\.\\pipe\\${createHash("sha256").update(dataPath).digest("hex")}`;
		const address = this.platform === "win32" ? pipe : INSTANCE_SOCKET;
		// A socket's address may have about 100 letters, a data folder more: so it is named from within.
		const folder = process.cwd();
		process.chdir(dataPath);
		try {
			if (this._listen(address)) return true;
			const { status } = spawnSync(process.execPath, ["-e", HAND_OVER, address, JSON.stringify(argv)], {
				timeout: HAND_OVER_LIMIT_MS,
				stdio: "ignore",
				env: {},
			});
			// A folder that takes no lock holds none either: the start goes on and meets what is wrong with it.
			if (status === LEFT_FOR_GOOD) return true;
			return status !== 0 && (this._listen(address) || !existsSync(address));
		} finally {
			process.chdir(folder);
			this.folder = dataPath;
		}
	}

	release(): void {
		if (!this.server) return;
		this.server.close();
		this.server = null;
		try {
			rmSync(join(this.folder, INSTANCE_SOCKET), { force: true });
		} catch {} // an error would keep the process from its end, and the next start removes it
	}

	/** Binding to a local address happens at once; whether it worked shows before any event. */
	private _listen(address: string): boolean {
		const server = createServer({ allowHalfOpen: true }, (socket) => {
			socket.on("error", () => {}); // the other one may not wait for the answer
			text(socket.iterator({ destroyOnReturn: false })) // it is answered
				.then((line) => this.onSecond(JSON.parse(line) as string[]))
				.then(() => socket.end("heard"))
				.catch(() => socket.destroy()); // a visitor that isn't one of us
		});
		server.on("error", () => {}); // taken: `listening` says so
		server.listen(address);
		if (!server.listening) return false;
		if (this.platform !== "win32") chmodSync(address, 0o600);
		server.unref();
		this.server = server;
		return true;
	}
}
