import { closeSync, openSync, readSync } from "node:fs";

const MACH_O_64 = 0xfeedfacf;
const ARCH_CPU_TYPE: Record<string, number> = { arm64: 0x0100000c, x64: 0x01000007 };
const ARCH_NAMES: Record<number, string> = { 0x0100000c: "arm64", 0x01000007: "x86_64" };

/** Why a program of macOS can't run on this processor: what it begins with instead, or which processor it is for. */
export type MachFault = { magic: string } | { builtFor: string };

/** Null where nothing is known to be wrong. Throws when the file can't be read. */
export function findMachFault(path: string, arch: string): MachFault | null {
	const header = new DataView(new ArrayBuffer(8));
	const file = openSync(path, "r");
	try {
		readSync(file, header, 0, 8, 0);
	} finally {
		closeSync(file);
	}
	const magic = header.getUint32(0, true);
	if (magic !== MACH_O_64) return { magic: `0x${magic.toString(16)}` };
	const cpuType = header.getInt32(4, true);
	const expected = ARCH_CPU_TYPE[arch];
	if (expected === undefined || cpuType === expected) return null;
	return { builtFor: ARCH_NAMES[cpuType] ?? `unknown(0x${cpuType.toString(16)})` };
}
