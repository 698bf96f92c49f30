/*
 * Feeds both table parsers with written-out samples, so neither test needs an open port or the
 * operating system in question.
 */
import { expect, test } from "vitest";
import { parseNetstat, parseSocketTable } from "./portOwner.ts";

test("Linux: the sockets that listen on the port", () => {
	// The parser counts fields between white space and takes the second, fourth and tenth, so the
	// fillers must stay.
	const row = (local: string, state: string, socket: number) =>
		`   0: ${local} 00000000:0000 ${state} 00000000:00000000 00:00000000 00000000     0        0 ${socket} 1 00000000502f7bf1 100 0 0 10 0`;
	// 1FF2 is 8178 in hexadecimal. Socket 73 has another state and 74 is on 8179, so both drop
	// out.
	const table = [
		"  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode",
		row("0100007F:1FF2", "0A", 71),
		row("00000000:1FF2", "0A", 72),
		row("0100007F:1FF2", "01", 73),
		row("0100007F:1FF3", "0A", 74),
	].join("\n");
	expect(parseSocketTable(table, 8178)).toEqual([
		{ id: "71", address: "0100007F" },
		{ id: "72", address: "00000000" },
	]);
});

test("Windows: the programs that listen on the port, in any language", () => {
	// The third row has a port at its far end, so 4120 isn't listed twice.
	const table = `
Aktive Verbindungen

  Proto  Lokale Adresse         Remoteadresse          Status           PID
  TCP    127.0.0.1:8178         0.0.0.0:0              ABHÖREN         4120
  TCP    [::]:8178              [::]:0                 ABHÖREN         996
  TCP    127.0.0.1:8178         127.0.0.1:50112        HERGESTELLT     4120
  TCP    127.0.0.1:8179         0.0.0.0:0              ABHÖREN         5000
`.replaceAll("\n", "\r\n");
	expect(parseNetstat(table, 8178)).toEqual([4120, 996]);
});
