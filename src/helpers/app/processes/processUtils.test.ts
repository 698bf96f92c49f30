/*
 * Tries the helpers for processes, ports and folders mostly on the real system: shell scripts play
 * servers, open sockets hold ports, and empty files stand for shipped programs. What a test starts
 * or opens is ended through a hook, so a failed expectation leaves nothing running. The choice of
 * a temporary folder works on values handed in, which lets its Windows cases run on any platform.
 */
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { startProcess } from "#shell/processes/startProcess.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { resolveBinaryPath } from "./binaries.ts";
import { findAvailablePort, isPortAvailable } from "./ports.ts";
import { gracefulStopProcess, killProcessGroup, runCommand } from "./processUtils.ts";
import { chooseSafeTempDir, forgetLostFolders } from "./safeTempDir.ts";

/** A server in a process group of its own, as the engines run. */
async function startServer(script: string): Promise<ChildProcess> {
	// Without a group of its own, the signal would reach only the shell and not the children it
	// started.
	const server = startProcess("sh", ["-c", script], { detached: true, stdio: ["ignore", "pipe", "ignore"] });
	onTestFinished(() => killProcessGroup(server, "SIGKILL"));
	// The scripts print only after their trap or child is set up. A signal sent before that could
	// end the shell too early and prove nothing.
	await once(server.stdout!, "data");
	return server;
}

test("a server that stops on request takes its own children along", async () => {
	const server = await startServer("sleep 60 & echo ready; wait");
	await gracefulStopProcess(server);
	expect(server.signalCode).toBe("SIGTERM");
	expect(server.stdout?.closed).toBe(true); // its child would hold it open
});

test("a server that ignores the request is killed after the time limit", async () => {
	const server = await startServer("trap '' TERM; echo ready; while :; do sleep 0.05; done");
	await gracefulStopProcess(server, 100);
	// After the limit the kill is sent but its effect isn't awaited, so the signal code is known
	// only once the process has closed.
	await once(server, "close");
	expect(server.signalCode).toBe("SIGKILL");
});

test("nothing is sent to a process that has ended: its number may be another's", async () => {
	const server = await startServer("echo ready");
	await once(server, "close");
	// Set up after the end, so it sees just the two calls below. Both return before they reach any
	// signal.
	const kill = vi.spyOn(process, "kill");
	await gracefulStopProcess(server);
	killProcessGroup(server, "SIGKILL");
	expect(kill).not.toHaveBeenCalled();
});

test("no child process gets the user's keys, whatever environment it is given", async () => {
	vi.stubEnv("OPENAI_API_KEY", "sk-secret");
	onTestFinished(() => void vi.unstubAllEnvs());
	expect((await runCommand("env")).output).not.toContain("sk-secret");
	// The first check passes no environment, this one passes a copy that includes the key. MODE
	// shows that the rest of a given environment still arrives.
	const env = { ...process.env, MODE: "1" };
	const child = startProcess("env", [], { env });
	const [text] = (await once(child.stdout!, "data")) as [Buffer];
	expect(text.toString()).toContain("MODE=1");
	expect(text.toString()).not.toContain("sk-secret");
});

// The first three are refused before anything starts. "exit 2" holds none of the forbidden
// characters, so sh does run and the failure comes from its exit code.
test.each([
	["a shell for any program", "ls", [], { shell: true }, "Shell execution not allowed for command: ls"],
	["a variable", "echo", ["$HOME"], {}, "potentially dangerous characters"],
	["a second line", "echo", ["a\nrm x"], {}, "potentially dangerous characters"],
	["exit code 2 without a word", "sh", ["-c", "exit 2"], {}, "Command failed with code 2"],
	["a complaint", "ls", ["/nowhere"], {}, "/nowhere"],
	["a missing program", "no-such-program", [], {}, "ENOENT"],
	["a program that hangs", "sleep", ["60"], { timeout: 20 }, "Command timed out after 20ms"],
])("a command fails: %s", async (_case, command, args, options, message) => {
	await expect(runCommand(command, args, options)).rejects.toThrow(message);
});

test.each(["0.0.0.0", "127.0.0.1", "::1"])("a port held on %s is passed over", async (address) => {
	const holder = createServer().listen(0, address);
	onTestFinished(() => void holder.close());
	await once(holder, "listening");
	const { port } = holder.address() as { port: number };
	expect(await isPortAvailable(port)).toBe(false);
	// The range holds nothing but the taken port, so the search has to fall back on one that the
	// system picks.
	expect(await isPortAvailable(await findAvailablePort(port, port))).toBe(true);
});

// Only visible ASCII characters without spaces are kept as they are. "José" and "Ann Lee" fail
// that, so ProgramData is tried, then the system drive, and the original folder is the last
// resort. SystemDrive isn't given here, hence C:.
test.each([
	["Linux keeps any folder", "linux", "/tmp/José", [], "/tmp/José"],
	["a plain Windows folder", "win32", "C:\\Temp", [], "C:\\Temp"],
	["a name with a space", "win32", "C:\\Ann Lee\\Temp", [], "D:\\Shared\\Corvalen\\temp"],
	["no right to the shared folder", "win32", "C:\\José", ["D:\\Shared"], "C:\\Corvalen\\temp"],
	["no right anywhere", "win32", "C:\\José", ["D:\\", "C:\\"], "C:\\José"],
])("temporary folder: %s", (_case, platform, tempDir, forbidden, expected) => {
	const makeFolder = (path: string) => {
		if (forbidden.some((start) => path.startsWith(start))) throw new Error("EPERM");
	};
	expect(chooseSafeTempDir({ platform, tempDir, env: { ProgramData: "D:\\Shared" }, makeFolder })).toBe(
		expected,
	);
});

test("a folder for temporary files that is gone isn't used, nor one that depends on where we are started", () => {
	const kept = { TEMP: process.cwd(), XDG_DATA_HOME: "/home/ann/data" };
	// /gone fails the check for write access; "config" and the empty text aren't absolute paths.
	// TEMP stays because the current folder can be written to.
	const env = { ...kept, TMPDIR: "/gone", XDG_CONFIG_HOME: "config", XDG_CACHE_HOME: "" };
	forgetLostFolders(env);
	expect(env).toEqual(kept);
});

test("a shipped program is found beside the installed application, else in the sources", () => {
	const folder = temporaryFolder();
	const places = { appPath: folder, resourcesPath: join(folder, "installed") };
	const find = () => resolveBinaryPath("tool", places);
	expect(find()).toBeNull();
	// The first file stays in place for the second round, which shows that the installed program
	// wins when both exist.
	for (const bin of [join(folder, "resources", "bin"), join(folder, "installed", "bin")]) {
		mkdirSync(bin, { recursive: true });
		writeFileSync(join(bin, "tool"), "");
		expect(find()).toBe(join(bin, "tool"));
	}
});
