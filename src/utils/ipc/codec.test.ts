/*
 * Sends values through `encodeMessage` and `MessageReader` and compares what comes out with what
 * went in. The cases are those that plain JSON would lose or that could be confused with the
 * codec's own marks. A last test holds the size limit of each text.
 */
import { expect, test } from "vitest";
import { type Base64, encodeMessage, MessageReader } from "./codec.ts";

const base64: Base64 = {
	encode: (bytes) => Buffer.from(bytes).toString("base64"),
	decode: (text) => new Uint8Array(Buffer.from(text, "base64")),
};
/**
 * Every packet goes through one reader, in order, because it gathers bytes until the message
 * comes. Only the last packet answers something other than null.
 */
const sent = (value: unknown): unknown => {
	const reader = new MessageReader(base64);
	return [...encodeMessage([value], base64)].map((packet) => reader.read(packet)).at(-1)?.message[0];
};
/**
 * Longer than one piece of 196,608 bytes, so it travels in two. The second begins with 75, not 0,
 * so swapped pieces would show.
 */
const large = Uint8Array.from({ length: 200_000 }, (_, index) => index % 251);

test.each<[string, unknown]>([
	["absent, null and empty stay apart", [undefined, null, "", { missing: undefined, none: null }]],
	["numbers that JSON loses", [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NaN, 0.1]],
	["a record that looks like one of our marks", { $: "undefined", of: { $: "bytes", of: 0 } }],
	["a key that could change the record's nature", JSON.parse('{"__proto__":{"a":null},"$":1}')],
	["bytes of every length, beside text", [new Uint8Array(), { a: large, b: new Uint8Array([1]) }, '"$":']],
	["text outside the usual planes", "grüße 👩‍💻 \u2028 \0 \ud800"],
])("%s", (_case, value) => {
	expect(sent(value)).toStrictEqual(value);
});

test("buffers, views and dates arrive as bytes and text, functions not at all", () => {
	class Note {
		title = "a";
		save = () => {};
	}
	// Shows only the middle of its buffer: packing the whole buffer would give four bytes instead
	// of two.
	const view = new Uint8Array([1, 2, 3, 4]).subarray(1, 3);
	expect(sent([view.slice().buffer, view, Buffer.from([9]), new Date(0), new Note()])).toStrictEqual([
		new Uint8Array([2, 3]),
		new Uint8Array([2, 3]),
		new Uint8Array([9]),
		"1970-01-01T00:00:00.000Z",
		{ title: "a", save: undefined },
	]);
});

test("no text is longer than 256 KB because of bytes", () => {
	expect(Math.max(...[...encodeMessage([large], base64)].map((packet) => packet.length))).toBeLessThanOrEqual(
		256 * 1024,
	);
});
