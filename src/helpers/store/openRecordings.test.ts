/*
 * Writes small WebM files from hex text into a temporary folder and checks what openRecordings
 * hands to a player: a duration, places to jump to, and the sound itself. The helpers nest
 * elements made of an id, a size and content, and both tests fetch the bytes through the answer's
 * read function.
 */
import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { openRecordings } from "./openRecordings.ts";

const open = "01ffffffffffffff";
/**
 * The size is one byte with its top bit set: "0f4240" is three bytes, so 83 goes before it.
 */
const small = (id: string, content: string) => `${id}${(0x80 + content.length / 2).toString(16)}${content}`;
const block = (ms: string) => small("a3", `81${ms}8000000000`);
const CLUSTER = "1f43b675";
const cluster = (time: string) => `${CLUSTER}${open}${small("e7", time)}${block("0000")}${block("0014")}`;
/** As a browser's recorder writes it: no length, no index, and parts whose size is left open. */
const spoken = [
	small("1a45dfa3", small("4282", "7765626d")),
	`18538067${open}`,
	small("1549a966", small("2ad7b1", "0f4240")),
	small("1654ae6b", "ae80"),
	cluster("00"),
	cluster("03e8"),
	cluster("1770"),
].join("");

function keep(name: string, content: string) {
	const path = join(temporaryFolder(), name);
	writeFileSync(path, content, "hex");
	return { path, find: openRecordings({ getAudioPath: () => path, getAudioMime: () => null }) };
}

test("a player learns how long a recording is and where its minutes lie, and gets its sound unchanged", async () => {
	const { find, path } = keep("1.webm", spoken);
	const sound = await find("1");
	const all = Buffer.from(await sound!.read(0, sound!.size));
	const text = all.toString("hex");
	const duration = all.indexOf("4489", "hex") + 10;
	// The last block lies at 6000 + 20 ms; the other 20 equal the distance between two blocks.
	expect(all.readDoubleBE(duration)).toBe(6040);
	// Places count from the content of the segment, after four bytes of id and eight of size.
	const content = text.indexOf("18538067") / 2 + 12;
	const places = [...text.matchAll(/f10100000000000008(.{16})/g)].map(([, place]) =>
		Number.parseInt(place!, 16),
	);
	// Of the clusters at 0, 1000 and 6000 ms, just the first and the last are expected as places.
	expect(places.map((place) => text.slice(2 * (content + place)).slice(0, 44))).toEqual(
		[cluster("00"), cluster("1770")].map((start) => start.slice(0, 44)),
	);
	expect(text.endsWith(spoken.slice(spoken.indexOf(CLUSTER)))).toBe(true);
	expect(Buffer.concat([await sound!.read(0, 100), await sound!.read(100, sound!.size)])).toEqual(all);
	rmSync(path);
	expect(await find("1")).toBeNull();
});

test.each([
	["1.wav", "52494646"],
	["1.webm", "00"],
	["1.webm", ""],
	["1.webm", spoken.slice(0, spoken.indexOf(CLUSTER))],
])("%s of other content is played as it is", async (name, content) => {
	const sound = await keep(name, content).find("1");
	expect(Buffer.from(await sound!.read(0, sound!.size)).toString("hex")).toBe(content);
});
