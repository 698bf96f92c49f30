import { readdir, readFile, readlink } from "node:fs/promises";
import { askTool, runTool } from "#shell/processes/runTool.ts";

const TOOL_LIMIT_MS = 5000;
const LISTENS = "0A";
/** 127.0.0.1 */
const LOCAL_ADDRESS = "0100007F";

/** Who gets what is sent to a port of this computer. */
type PortOwner = "nobody" | "process" | "others";
/** Answers for each program that listens on the port whether it is this process. */
type FindListeners = (port: number, pid: number) => Promise<boolean[]>;
interface ListeningSocket {
	id: string;
	address: string;
}

/** "others" also when the process shares the port with them: two servers of one user can, without any error. */
export async function findPortOwner(port: number, pid: number | undefined): Promise<PortOwner> {
	const find = finders[process.platform] ?? findOnLinux;
	const listeners = await find(port, pid ?? 0);
	if (listeners.length === 0) return "nobody";
	return listeners.every(Boolean) ? "process" : "others";
}

/** Whether other computers are kept out. Only Linux tells; elsewhere it is taken for granted. */
export const isForThisComputer = async (port: number): Promise<boolean> =>
	(await readSockets(port)).every(({ address }) => address === LOCAL_ADDRESS);

const findOnLinux: FindListeners = async (port, pid) => {
	const sockets = await readSockets(port);
	if (sockets.length === 0) return [];
	const folder = `/proc/${pid}/fd`;
	const files = await readdir(folder).catch(() => []); // it has ended
	const held = await Promise.all(files.map((file) => readlink(`${folder}/${file}`).catch(() => "")));
	return sockets.map(({ id }) => held.includes(`socket:[${id}]`));
};
const readSockets = async (port: number): Promise<ListeningSocket[]> => {
	const tables = await Promise.all(["tcp", "tcp6"].map((name) => readIfThere(`/proc/net/${name}`)));
	return tables.flatMap((table) => parseSocketTable(table, port));
};
/** A computer without IPv6 has no such table. */
const readIfThere = (path: string) => readFile(path, "utf8").catch(() => "");

const finders: Partial<Record<NodeJS.Platform, FindListeners>> = {
	darwin: async (port, pid) => {
		const args = ["-nP", "-t", `-iTCP:${port}`, "-sTCP:LISTEN"];
		const pids = await askTool(runTool, "lsof", args, { timeoutMs: TOOL_LIMIT_MS });
		return (pids?.split("\n") ?? []).map((line) => Number(line) === pid);
	},
	win32: async (port, pid) => {
		const table = await askTool(runTool, "netstat", ["-ano", "-p", "TCP"], { timeoutMs: TOOL_LIMIT_MS });
		return parseNetstat(table ?? "", port).map((listener) => listener === pid);
	},
};

/** The listening sockets in a table of /proc/net. */
export const parseSocketTable = (table: string, port: number): ListeningSocket[] =>
	table.split("\n").flatMap((line) => {
		const [, local = "", , state, , , , , , id] = line.trim().split(/\s+/);
		const [address = "", localPort = ""] = local.split(":");
		const isIt = state === LISTENS && Number.parseInt(localPort, 16) === port;
		return isIt && id ? [{ id, address }] : [];
	});

/** The programs that listen. Windows writes the state in its own language; only a listener's other end has no port. */
export const parseNetstat = (table: string, port: number): number[] =>
	table.split("\n").flatMap((line) => {
		const [, local, pid] = /^\s*TCP\s+\S+:(\d+)\s+\S+:0\s.*\s(\d+)\s*$/.exec(line) ?? [];
		return Number(local) === port ? [Number(pid)] : [];
	});
