/*
 * Gathers plain objects for the log: how a process is called, what an audio value looks like, and
 * what the disk says about an ffmpeg path. Nothing is written here; the caller gets the object.
 * The ffmpeg record asks the disk synchronously, and a failing look at the file or its folder
 * becomes a field of the record instead of an exception.
 */
import { accessSync, constants, existsSync, statSync } from "node:fs";
import { dirname, join, normalize } from "node:path";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Records for the debug log that help to find out why an engine or a converter doesn't run. */
export function processRecord(
	command: string,
	args: readonly string[],
	options: { cwd?: string | undefined; env?: NodeJS.ProcessEnv | undefined },
) {
	// Of the environment only these four variables enter the record, and PATH only with its first
	// 200 characters.
	const { FFMPEG_PATH, FFMPEG_EXECUTABLE, FFMPEG_BINARY, PATH } = options.env ?? {};
	return {
		command,
		args,
		cwd: options.cwd ?? process.cwd(),
		env: {
			FFMPEG_PATH,
			FFMPEG_EXECUTABLE,
			FFMPEG_BINARY,
			PATH_preview: PATH === undefined ? undefined : `${PATH.slice(0, 200)}...`,
		},
	};
}

export function audioRecord(context: string, audio: unknown) {
	// The empty object lets null and undefined through: they are recorded with type "unknown" and
	// size 0.
	const { type, size } = (audio ?? {}) as { type?: unknown; size?: unknown };
	// A Buffer is a Uint8Array too. For anything else, a Blob for example, this is null, and
	// spreading null below adds no byte fields.
	const bytes =
		audio instanceof ArrayBuffer ? new Uint8Array(audio) : audio instanceof Uint8Array ? audio : null;
	// The first 16 bytes are shown as hex pairs: 82, 73 becomes "52 49". The padding keeps a byte
	// such as 10 at two digits, "0a".
	return {
		context,
		type: type || "unknown",
		size: size || 0,
		constructor: (audio as object | null | undefined)?.constructor?.name ?? "unknown",
		...(bytes && {
			byteLength: bytes.byteLength,
			firstBytes: Array.from(bytes.subarray(0, 16), (byte) => byte.toString(16).padStart(2, "0")).join(" "),
		}),
	};
}

export function ffmpegRecord(
	context: string,
	ffmpegPath: string | null,
	extra: Record<string, unknown>,
	resourcesPath: string | null,
) {
	// The order of the spreads matters: a key in `extra` replaces a field of the same name above
	// it, but gives way to the file, folder and path checks below.
	return {
		context,
		ffmpegPath,
		exists: ffmpegPath !== null && existsSync(ffmpegPath),
		platform: process.platform,
		...extra,
		...(ffmpegPath !== null && existsSync(ffmpegPath) && fileInfo(ffmpegPath)),
		...(ffmpegPath !== null && folderInfo(ffmpegPath)),
		pathChecks: ffmpegPlaces(ffmpegPath, resourcesPath).map((path) => ({
			path,
			exists: existsSync(path),
			normalized: normalize(path),
		})),
	};
}

/**
 * The file can vanish between the caller's existsSync and this statSync, which then gives a
 * statError. The permissions include the file type: a regular file with mode 755 shows as
 * "100755".
 */
function fileInfo(path: string) {
	const isWindows = process.platform === "win32";
	try {
		const status = statSync(path);
		return {
			fileInfo: {
				size: status.size,
				isFile: status.isFile(),
				isExecutable: !isWindows && (status.mode & 0o001) !== 0,
				executableCheckSkipped: isWindows,
				permissions: status.mode.toString(8),
				modified: status.mtime,
			},
		};
	} catch (error) {
		return { statError: errorMessage(error) };
	}
}

/**
 * Asked even when the file itself is missing, which tells an absent file from a folder that can't
 * be read.
 */
function folderInfo(path: string) {
	try {
		accessSync(dirname(path), constants.R_OK);
		return { dirReadable: true };
	} catch (error) {
		return { dirReadable: false, dirError: errorMessage(error) };
	}
}

/**
 * Lists the given path first, then the shipped one, then the usual places of the system. A null
 * path or resources folder drops out in the filter.
 */
function ffmpegPlaces(ffmpegPath: string | null, resourcesPath: string | null): string[] {
	const isWindows = process.platform === "win32";
	const shipped = resourcesPath && join(resourcesPath, "bin", isWindows ? "ffmpeg.exe" : "ffmpeg");
	const system = isWindows
		? [
				join(process.env.ProgramFiles || "C:\\Program Files", "ffmpeg", "bin", "ffmpeg.exe"),
				"C:\\ffmpeg\\bin\\ffmpeg.exe",
			]
		: ["/usr/local/bin/ffmpeg", "/opt/homebrew/bin/ffmpeg", "/usr/bin/ffmpeg"];
	return [ffmpegPath, shipped, ...system].filter((path): path is string => Boolean(path));
}
