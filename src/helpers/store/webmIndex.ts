const SEGMENT = 0x18538067;
const INFO = 0x1549a966;
const DURATION = 0x4489;
const TRACKS = 0x1654ae6b;
const CUES = 0x1c53bb6b;
const CLUSTER = Buffer.from("1f43b675", "hex");
const CLUSTER_TIME = 0xe7;
const BLOCK = 0xa3;
const OPEN_SIZE = Buffer.from("01ffffffffffffff", "hex");
/** Of a cluster, up to its time. */
const LONGEST_OPENING = 32;
/** A player reads on from the nearest one. */
const CUE_MS = 5000;

interface Element {
	id: number;
	/** Where its content begins, and what follows on it. Recorders leave the size of large ones open. */
	content: number;
	end: number;
}

/** A number that begins with as many zeros as it has further bytes. */
function numberAt(bytes: Buffer, at: number, keepsMark: boolean): { value: number; end: number } {
	const first = bytes[at] ?? 0;
	const end = at + Math.clz32(first) - 23;
	let value = keepsMark ? first : first & (0x7f >> (end - at - 1));
	for (let next = at + 1; next < end; next++) value = value * 256 + (bytes[next] ?? 0);
	return { value, end };
}
function elementAt(bytes: Buffer, at: number): Element {
	const id = numberAt(bytes, at, true);
	const size = numberAt(bytes, id.end, false);
	return { id: id.value, content: size.end, end: size.end + size.value };
}
function* elementsIn(bytes: Buffer, from: number, to = bytes.length): Generator<Element & { start: number }> {
	for (let start = from; start < to; ) {
		const element = elementAt(bytes, start);
		yield { start, ...element };
		start = element.end;
	}
}

const eightBytes = (value: number): Buffer => {
	const bytes = Buffer.alloc(8);
	bytes.writeBigUInt64BE(BigInt(value));
	return bytes;
};
const sizeBytes = (size: number): Buffer => {
	const bytes = eightBytes(size);
	bytes[0] = 1;
	return bytes;
};
const element = (id: number, ...content: Uint8Array[]): Buffer => {
	const bytes = Buffer.concat(content);
	return Buffer.concat([Buffer.from(id.toString(16), "hex"), sizeBytes(bytes.length), bytes]);
};

interface Cluster {
	start: number;
	/** In milliseconds, as everything here. */
	time: number;
}
/** Found by their mark, which is faster than a walk; sound that happens to hold it isn't followed by a later time. */
async function findClusters(read: ReadPart, from: number): Promise<Cluster[]> {
	const found: Cluster[] = [];
	for (let at = from, bytes = await read(at); bytes.length > 0; bytes = await read(at)) {
		for (let start = bytes.indexOf(CLUSTER); start >= 0; start = bytes.indexOf(CLUSTER, start + 1)) {
			const { id, content, end } = elementAt(bytes, elementAt(bytes, start).content);
			if (id !== CLUSTER_TIME || end - content > 6 || end > bytes.length) continue;
			const time = bytes.readUIntBE(content, end - content);
			if (time > (found.at(-1)?.time ?? -1)) found.push({ start: at + start, time });
		}
		at += Math.max(bytes.length - LONGEST_OPENING, LONGEST_OPENING); // the last one may be cut off
	}
	return found;
}
/** When the last sound ends, which lies in this cluster. */
async function endOf(read: ReadPart, { start, time }: Cluster): Promise<number> {
	const bytes = await read(start);
	let [last, before] = [time, time];
	for (const { id, content } of elementsIn(bytes, elementAt(bytes, 0).content)) {
		if (id !== BLOCK || content + 3 > bytes.length) continue;
		before = last;
		last = time + bytes.readInt16BE(content + 1); // behind the track's number
	}
	return last + (last - before); // the last block is as long as the one before
}

/** Answers what follows on `start`, as much as is handy; nothing behind the end. It may use the same memory each time. */
export type ReadPart = (start: number) => Promise<Buffer>;
/** What stands in the place of everything before `from`. */
export interface WebmIndex {
	head: Buffer;
	from: number;
}
/**
 * What a browser records says neither how long it is nor where its minutes lie, since it was sent away while it grew: a
 * player would read half of it to find its middle. Answers another beginning that tells; null for files that do, and for
 * anything else.
 */
export async function indexWebm(read: ReadPart): Promise<WebmIndex | null> {
	const bytes = Buffer.from(await read(0));
	const segmentStart = elementAt(bytes, 0).end;
	const segment = elementAt(bytes, segmentStart);
	const from = bytes.indexOf(CLUSTER, segment.content);
	if (segment.id !== SEGMENT || from < 0) return null;
	const parts = new Map<number, Buffer>();
	for (const { id, start, end } of elementsIn(bytes, segment.content, from)) {
		parts.set(id, bytes.subarray(start, end));
	}
	const [info, tracks] = [parts.get(INFO), parts.get(TRACKS)];
	if (!info || !tracks || parts.has(CUES)) return null;
	const { content } = elementAt(info, 0);
	for (const { id } of elementsIn(info, content)) if (id === DURATION) return null;
	const clusters = await findClusters(read, from);
	const last = clusters.at(-1);
	if (!last) return null;

	const duration = Buffer.alloc(8);
	duration.writeDoubleBE(await endOf(read, last));
	const about = element(INFO, info.subarray(content), element(DURATION, duration));
	let nextCue = 0;
	const marked = clusters.filter(({ time }) => {
		const isDue = time >= nextCue;
		if (isDue) nextCue = time + CUE_MS;
		return isDue;
	});
	/** Of a fixed length, whatever it says. */
	const cues = (first: number) =>
		element(
			CUES,
			...marked.map(({ start, time }) => {
				const place = element(
					0xb7,
					element(0xf7, Buffer.of(1)),
					element(0xf1, eightBytes(first + start - from)),
				);
				return element(0xbb, element(0xb3, eightBytes(time)), place);
			}),
		);
	const first = about.length + tracks.length + cues(0).length;
	const opening = [bytes.subarray(0, segmentStart + 4), OPEN_SIZE];
	return { head: Buffer.concat([...opening, about, tracks, cues(first)]), from };
}
