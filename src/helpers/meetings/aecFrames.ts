import type { CaptureSource } from "#types/transcript.ts";

export const AEC_ARGUMENTS = ["--sample-rate", "24000"];
const SIDES: Record<CaptureSource, number> = { system: 1, mic: 2 };

/** As the echo program reads sound: whose it is, its length, then itself. */
export function toAecFrame(side: CaptureSource, pcm: Uint8Array): Buffer {
	const frame = Buffer.allocUnsafe(5 + pcm.length);
	frame.writeUInt8(SIDES[side], 0);
	frame.writeUInt32LE(pcm.length, 1);
	frame.set(pcm, 5);
	return frame;
}

/** The program writes lengths and sounds; the function answers each sound that is whole. */
export function createAecReader(): (data: Buffer) => Buffer[] {
	let rest: Buffer = Buffer.alloc(0);
	return (data) => {
		rest = rest.length > 0 ? Buffer.concat([rest, data]) : data;
		const sounds: Buffer[] = [];
		while (rest.length >= 4 && rest.length >= 4 + rest.readUInt32LE()) {
			const end = 4 + rest.readUInt32LE();
			sounds.push(rest.subarray(4, end));
			rest = rest.subarray(end);
		}
		return sounds;
	};
}
