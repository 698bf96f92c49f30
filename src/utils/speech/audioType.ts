const MIME_TYPES: Record<string, string> = {
	mp3: "audio/mpeg",
	wav: "audio/wav",
	m4a: "audio/mp4",
	webm: "audio/webm",
	ogg: "audio/ogg",
	oga: "audio/ogg",
	flac: "audio/flac",
	aac: "audio/aac",
};

/** Of the files that people may bring. */
export const AUDIO_EXTENSIONS: readonly string[] = Object.keys(MIME_TYPES);

/** Of a file, by its name. */
export function audioMimeOf(fileName: string): string {
	const extension = /\.([^.]+)$/.exec(fileName)?.[1]?.toLowerCase() ?? "";
	return (Object.hasOwn(MIME_TYPES, extension) && MIME_TYPES[extension]) || "audio/mpeg";
}

/** How files of a kind begin, and from which byte on. */
const MARKS: [extension: string, mark: string, at?: number][] = [
	["wav", "RIFF"],
	["wav", "RF64"],
	["ogg", "OggS"],
	["flac", "fLaC"],
	["m4a", "ftyp", 4],
	["mp3", "ID3"],
	["mp3", "\xff\xfb"],
	["mp3", "\xff\xfa"],
	["mp3", "\xff\xf3"],
	["mp3", "\xff\xf2"],
	["mp3", "\xff\xe3"],
	["mp3", "\xff\xe2"],
	["aac", "\xff\xf1"],
	["aac", "\xff\xf9"],
];

/** Services go by the name of a recording. Ours are WebM, unless their first bytes say otherwise. */
export function audioFileOf(bytes: Uint8Array): { bytes: Uint8Array; name: string; mime: string } {
	const start = String.fromCharCode(...bytes.subarray(0, 8));
	const [extension] = MARKS.find(([, mark, at = 0]) => start.startsWith(mark, at)) ?? ["webm"];
	const name = `audio.${extension}`;
	return { bytes, name, mime: audioMimeOf(name) };
}

const WEBM = [0x1a, 0x45, 0xdf, 0xa3];
/** Several of our recordings, one behind the other, as after a change of the microphone. Services may hear the first only. */
export function isJoined(bytes: Uint8Array): boolean {
	const isWebm = (at: number) => WEBM.every((byte, place) => bytes[at + place] === byte);
	if (!isWebm(0)) return false;
	for (let at = bytes.indexOf(WEBM[0]!, 1); at > 0; at = bytes.indexOf(WEBM[0]!, at + 1))
		if (isWebm(at)) return true;
	return false;
}
