import type { Row } from "#bridge/define.ts";
import type { PageTransport } from "./pageTransport.ts";

type Table = Record<string, Row>;
type Member = (...args: never[]) => unknown;

/** Stands for the message in the members that hand it over; windows never look at it. */
const MESSAGE = Object.freeze({});

/** The one object through which pages reach the main process: a function for each row of the contract. */
export function buildBridge(
	tables: readonly Table[],
	transport: PageTransport,
	locals: Record<string, Member>,
): Readonly<Record<string, Member>> {
	const rows = tables.flatMap((table) => Object.entries(table));
	return Object.freeze(
		Object.fromEntries(rows.map(([name, row]) => [name, buildMember(name, row, transport, locals)])),
	);
}

function buildMember(
	name: string,
	row: Row,
	transport: PageTransport,
	locals: Record<string, Member>,
): Member {
	const packed = (args: unknown[]): unknown[] =>
		"pack" in row ? (row.pack as (...args: unknown[]) => unknown[])(...args) : args;
	switch (row.kind) {
		case "request":
			return (...args: unknown[]) => transport.request(row.channel, packed(args));
		case "send":
			return (...args: unknown[]) => transport.send(row.channel, packed(args));
		case "event":
			return (callback: unknown) => {
				if (typeof callback !== "function") return () => {};
				return transport.subscribe(row.channel, (...values) => {
					if (row.delivery === "signal") callback();
					else if (row.delivery === "raw") callback(MESSAGE, ...values);
					else callback(...values);
				});
			};
		case "question":
			return (answerer: (...args: unknown[]) => unknown) => transport.answer(row.channel, answerer);
		case "local": {
			const local = locals[name];
			if (!local) throw new Error(`The bridge has no "${name}"`);
			return local;
		}
	}
}
