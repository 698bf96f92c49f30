/*
 * Controls media on Windows with PowerShell scripts that are put together here as text. Pause goes
 * through the media sessions of the system and prints the ids of the applications it has held;
 * resume writes these ids into a second script that plays them again. If the sessions can't be
 * reached, the media key does the work, and a flag remembers that for the resume.
 */
import type { ToolResult } from "#shell/processes/runTool.ts";
import type { MediaNeeds, SystemMedia } from "./systemMedia.ts";

const LIMIT_MS = 5000;
/**
 * Printed by the outer catch of a script, which then still ends normally. The exit status alone
 * wouldn't tell of this failure.
 */
const FAILED = "GSMTC_FAIL";
const MANAGER = "Windows.Media.Control.GlobalSystemMediaTransportControlsSessionManager";

/** `each` runs for every session, `$session`; one that fails is passed over. */
const forSessions = (each: string, end: string) => `
$ErrorActionPreference = 'Stop'
try {
	Add-Type -AssemblyName System.Runtime.WindowsRuntime
	$asTask = [System.WindowsRuntimeSystemExtensions].GetMethods() | Where-Object {
		$_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 -and
		$_.GetParameters()[0].ParameterType.Name -eq 'IAsyncOperation\`1'
	} | Select-Object -First 1
	function Wait-For($operation, $type) {
		$task = $asTask.MakeGenericMethod($type).Invoke($null, @($operation))
		$null = $task.Wait(-1)
		$task.Result
	}
	$null = [${MANAGER}, Windows.Media.Control, ContentType = WindowsRuntime]
	$manager = Wait-For ([${MANAGER}]::RequestAsync()) ([${MANAGER}])
	$held = @()
	foreach ($session in $manager.GetSessions()) { try { ${each} } catch {} }
	Write-Output ${end}
} catch { Write-Output '${FAILED}' }`;

/**
 * A session adds its id only if its status fits and its own pause came back true. Two of them are
 * printed as `Music|It's`.
 */
const PAUSE = forSessions(
	`if ([int]$session.GetPlaybackInfo().PlaybackStatus -eq 4 -and
		(Wait-For ($session.TryPauseAsync()) ([bool]))) { $held += $session.SourceAppUserModelId }`,
	"($held -join '|')",
);
/** PowerShell ends a text at typographic quotes, too. */
const quoted = (id: string) => `'${id.replace(/['\u2018-\u201B]/g, "$&$&")}'`;
/**
 * Each script is a process of its own, so sessions are found again by application id: `Music` and
 * `It's` become `@('Music', 'It''s')`.
 */
const resumeScript = (ids: readonly string[]) =>
	forSessions(
		`if (@(${ids.map(quoted).join(", ")}) -contains $session.SourceAppUserModelId) {
			$null = Wait-For ($session.TryPlayAsync()) ([bool]) }`,
		"'OK'",
	);
/** Down, and up again. */
const PRESS_KEY = `
$keys = Add-Type -PassThru -Namespace Corvalen -Name MediaKey -MemberDefinition '[DllImport("user32.dll")]
public static extern void keybd_event(byte key, byte scan, uint flags, UIntPtr extra);'
$keys::keybd_event(0xB3, 0, 1, [UIntPtr]::Zero)
$keys::keybd_event(0xB3, 0, 3, [UIntPtr]::Zero)`;

/** The system knows who plays; where it doesn't tell, the media key turns things round. */
export class WindowsMedia implements SystemMedia {
	private held: string[] = [];
	private isHeldByKey = false;

	constructor(private readonly needs: MediaNeeds) {}

	async pause(): Promise<boolean> {
		this.held = [];
		this.isHeldByKey = false;
		const answer = await this._run(PAUSE);
		const printed = answer?.stdout.trim();
		if (answer?.code === 0 && printed !== FAILED) {
			// Empty output means that nothing was playing. Splitting it leaves one empty string,
			// which the filter drops, so nothing is held and the key, which would start silent
			// media, isn't pressed.
			this.held = (printed ?? "").split("|").filter(Boolean);
			return this.held.length > 0;
		}
		const complaint = answer?.stderr.slice(0, 200);
		this.needs.log.debug("Media sessions can't be reached", { code: answer?.code, complaint }, "media");
		this.isHeldByKey = await this.toggle();
		return this.isHeldByKey;
	}
	async resume(): Promise<boolean> {
		const { held, isHeldByKey } = this;
		// Cleared before anything is awaited, so a later resume has nothing to play.
		this.held = [];
		this.isHeldByKey = false;
		if (held.length > 0 && (await this._run(resumeScript(held)))?.code === 0) return true;
		// The key also helps where sessions were held but the script for the resume failed. With
		// nothing held it isn't pressed.
		return (held.length > 0 || isHeldByKey) && this.toggle();
	}
	async toggle(): Promise<boolean> {
		return (await this._run(PRESS_KEY))?.code === 0;
	}

	/** Null when it could not start, or took too long. */
	private _run(script: string): Promise<ToolResult | null> {
		const args = ["-NoProfile", "-NonInteractive", "-Command", script];
		return this.needs.run("powershell", args, { timeoutMs: LIMIT_MS }).catch(() => null);
	}
}
