/*
 * Checks which servers may receive data by the text of their address alone, and which of them
 * another computer could answer for.
 */
import { expect, test } from "vitest";
import { isSecureEndpoint, isUnprovenServer } from "./secureEndpoint.ts";

// Pairs stand on both sides of a range's edge, such as 172.31 and 172.32. Metadata hosts are
// refused before the protocol is looked at, so `https` doesn't help them, nor does the dotless
// name that lets `printer` pass.
test.each([
	["https://api.example.org/v1", true],
	["http://api.example.org/v1", false],
	["http://localhost:8080", true],
	["http://127.1", true], // the parser writes it out
	["http://10.1.2.3", true],
	["http://10.evil.example", false],
	["http://192.168.1.20", true],
	["http://172.31.255.255", true],
	["http://172.32.0.1", false],
	["http://100.64.0.1", true],
	["http://100.128.0.1", false],
	["http://printer.local", true],
	["http://printer.lan:8080", true],
	["http://printer", true],
	["http://printer.home.arpa", true],
	["http://printer.fritz.box", false],
	["http://metadata", false],
	["http://[::1]", true],
	["http://[fd12:3456::1]", true],
	["http://[fe80::1]", true],
	["http://[2001:db8::1]", false],
	["http://[::ffff:192.168.1.1]", true],
	["http://fd.example", false],
	["https://169.254.169.254/latest", false],
	["http://[::ffff:169.254.169.254]", false],
	["https://Metadata.google.internal", false],
	["https://metadata.google.internal./", false],
	["not an address", false],
])("%s: %s", (url, expected) => {
	expect(isSecureEndpoint(url)).toBe(expected);
});

// Only plain `http` to a private host beyond this computer counts; `192.168.1` has no scheme and
// can't be parsed.
test.each([
	["http://192.168.1.5:8000/v1", true],
	["http://nas.local", true],
	["https://192.168.1.5", false],
	["http://127.0.0.1:8000", false],
	["http://localhost", false],
	["http://[::1]:80", false],
	["192.168.1", false],
])("whether another computer could answer as %s: %s", (url, expected) => {
	expect(isUnprovenServer(url)).toBe(expected);
});
