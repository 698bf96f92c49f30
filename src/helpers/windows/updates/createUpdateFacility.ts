import { join } from "node:path";
import { RELEASES } from "#config/releases.ts";
import { resolveAppChannel } from "#helpers/app/appChannel.ts";
import { createRunTool, type RunTool } from "#shell/processes/runTool.ts";
import type { ShellApp } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import { feedBase, feedChannel } from "#utils/windows/updateFeed.ts";
import { UpdateFacility } from "./updateFacility.ts";

const ARCHITECTURE_TIMEOUT_MS = 3000;
const SIGNATURE_TIMEOUT_MS = 60_000;

export function createUpdateFacility(
	app: Pick<ShellApp, "platform" | "version" | "dataPath">,
	env: NodeJS.ProcessEnv,
	log: Pick<Log, "info" | "error">,
): UpdateFacility {
	const run = createRunTool(env);
	const base = feedBase(env, RELEASES);
	log.info("Updates come from", { base }, "updater");
	return new UpdateFacility({
		base,
		channel: async () =>
			feedChannel(resolveAppChannel(env), app.platform, await nativeArchitecture(app.platform, run)),
		version: app.version,
		folder: join(app.dataPath, "updates"),
		checkSignature: (path) => checkSignature(path, run, env),
		log,
	});
}

/** An application for Intel also runs, translated, on Apple's own processors; the update should be the native one. */
async function nativeArchitecture(platform: string, run: RunTool): Promise<string> {
	if (platform !== "darwin" || process.arch !== "x64") return process.arch;
	try {
		const options = { timeoutMs: ARCHITECTURE_TIMEOUT_MS };
		const { stdout } = await run("sysctl", ["-n", "sysctl.proc_translated"], options);
		return stdout.trim() === "1" ? "arm64" : "x64";
	} catch {
		return "x64"; // an Intel Mac doesn't know the question
	}
}

/** The path comes in the environment, so that nothing in it can be read as a command. */
const READ_SIGNATURE = `
$signature = Get-AuthenticodeSignature -LiteralPath $env:CORVALEN_INSTALLER
"$($signature.Status)"
if ($signature.SignerCertificate) { $signature.SignerCertificate.GetNameInfo('SimpleName', $false) }`;

async function checkSignature(path: string, run: RunTool, env: NodeJS.ProcessEnv): Promise<void> {
	const system = env.SystemRoot ?? "C:\\Windows";
	const powershell = join(system, "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
	const { stdout } = await run(powershell, ["-NoProfile", "-NonInteractive", "-Command", READ_SIGNATURE], {
		timeoutMs: SIGNATURE_TIMEOUT_MS,
		env: { ...env, CORVALEN_INSTALLER: path },
	});
	const [status, publisher] = stdout.split(/\r?\n/);
	if (status !== "Valid" || publisher !== RELEASES.publisher) {
		throw new Error(`The update isn't signed by ${RELEASES.publisher}`);
	}
}
