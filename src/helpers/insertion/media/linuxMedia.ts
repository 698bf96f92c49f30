/*
 * Pauses, resumes and toggles the media players of a Linux desktop by running command-line
 * programs. Pausing asks the session bus for its players, pauses those that say they are playing
 * and keeps their names, so that resuming calls exactly these. `playerctl` takes over when the
 * list can't be had, and a flag tells the resume which of the two ways was used.
 */
import { PasteHelper } from "#helpers/insertion/paste/pasteHelper.ts";
import { askTool } from "#shell/processes/runTool.ts";
import { type MediaNeeds, type SystemMedia, succeeds } from "./systemMedia.ts";

const CALL_MS = 2000;
const PLAYERCTL_MS = 3000;
const PLAYER = "org.mpris.MediaPlayer2.Player";
const LIST_NAMES = [
	"--session",
	"--dest=org.freedesktop.DBus",
	"--type=method_call",
	"--print-reply",
	"/org/freedesktop/DBus",
	"org.freedesktop.DBus.ListNames",
];

/** Players say on the session bus what they do. Where nothing speaks with the bus, `playerctl` may. */
export class LinuxMedia implements SystemMedia {
	private held: string[] = [];
	private isHeldByPlayerctl = false;
	private readonly keyProgram: PasteHelper;

	constructor(private readonly needs: MediaNeeds) {
		const names = [`linux-fast-paste-${process.arch}`, "linux-fast-paste"];
		this.keyProgram = new PasteHelper(names, needs.folders);
	}

	async pause(): Promise<boolean> {
		this.held = [];
		this.isHeldByPlayerctl = false;
		const players = await this._list();
		// An empty list is an answer, too: where the bus names no player, nothing is held and
		// `playerctl` isn't asked.
		if (players) {
			const paused = await Promise.all(players.map((name) => this._pauseIfPlaying(name)));
			this.held = players.filter((_name, index) => paused[index]);
			return this.held.length > 0;
		}
		// It also "pauses" what is silent, which would then begin to play after the dictation.
		const status = await askTool(this.needs.run, "playerctl", ["status"], { timeoutMs: PLAYERCTL_MS });
		this.isHeldByPlayerctl = status === "Playing" && (await this._playerctl("pause"));
		return this.isHeldByPlayerctl;
	}

	async resume(): Promise<boolean> {
		// Both are taken out and cleared before the first call, so a second resume finds no names
		// and gives false.
		const { held, isHeldByPlayerctl } = this;
		this.held = [];
		this.isHeldByPlayerctl = false;
		return isHeldByPlayerctl ? this._playerctl("play") : this._callAll(held, "Play");
	}

	async toggle(): Promise<boolean> {
		// One player that takes the call is enough. The other ways are tried only after a failure,
		// since each turns playback round and two of them would cancel out.
		if (await this._callAll((await this._list()) ?? [], "PlayPause")) return true;
		const keyProgram = this.keyProgram.find();
		const { run, log } = this.needs;
		if (keyProgram && (await succeeds(run, keyProgram, ["--media-play-pause"], PLAYERCTL_MS))) return true;
		if (await this._playerctl("play-pause")) return true;
		log.warn("No media control method available on Linux", undefined, "media");
		return false;
	}

	/** Null when the bus can't be asked. */
	private async _list(): Promise<string[] | null> {
		const printed = await askTool(this.needs.run, "dbus-send", LIST_NAMES, { timeoutMs: CALL_MS });
		if (!printed) return null;
		// The dot after `MediaPlayer2` and the group keep the whole name, such as
		// `org.mpris.MediaPlayer2.music.instance-7`, and leave out other services.
		const names = printed.matchAll(/string "(org\.mpris\.MediaPlayer2\.[\w.-]+)"/g);
		return Array.from(names, ([, name]) => name!);
	}
	private async _pauseIfPlaying(name: string): Promise<boolean> {
		const question = [
			"--session",
			"--print-reply",
			`--dest=${name}`,
			"/org/mpris/MediaPlayer2",
			"org.freedesktop.DBus.Properties.Get",
			`string:${PLAYER}`,
			"string:PlaybackStatus",
		];
		const printed = await askTool(this.needs.run, "dbus-send", question, { timeoutMs: CALL_MS });
		// Takes the first quoted word of the reply. Without a reply the player counts as silent
		// and is not called.
		return /string "([A-Za-z]+)"/.exec(printed ?? "")?.[1] === "Playing" && this._call(name, "Pause");
	}
	private _call(name: string, method: "Pause" | "Play" | "PlayPause"): Promise<boolean> {
		const call = ["--session", "--type=method_call", `--dest=${name}`, "/org/mpris/MediaPlayer2"];
		return succeeds(this.needs.run, "dbus-send", [...call, `${PLAYER}.${method}`], CALL_MS);
	}
	private async _callAll(names: string[], method: "Play" | "PlayPause"): Promise<boolean> {
		return (await Promise.all(names.map((name) => this._call(name, method)))).includes(true);
	}
	private _playerctl(command: "pause" | "play" | "play-pause"): Promise<boolean> {
		return succeeds(this.needs.run, "playerctl", [command], PLAYERCTL_MS);
	}
}
