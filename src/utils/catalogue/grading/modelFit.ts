import type { MachineProfile } from "#types/platform.ts";

const GIB = 2 ** 30;
/** A download is written beside its final place first. */
const DISK_MARGIN = 1.1;
/** More context than this is charged to no model, whatever it declares. */
const KV_CONTEXT_CAP = 8192;
const DEFAULT_CONTEXT = 4096;
const KV_BYTES_PER_TOKEN = GIB / 8192;
/** Of each server process, beyond model and context. */
const BASE_OVERHEAD_BYTES = GIB / 2;
const VRAM_USABLE_FRACTION = 0.9;
const UNIFIED_BUDGET_FRACTION = 0.7;
const UNIFIED_COMFORTABLE_FRACTION = 0.75;
const RAM_COMFORTABLE_FRACTION = 0.55;
const RAM_LIMIT_FRACTION = 0.75;

/** Pickers offer models in this order. "unknown" is nobody's fault: such a model can be chosen. */
const VERDICTS = ["fits", "unknown", "tight", "noDisk", "exceeds"] as const;
export type FitVerdict = (typeof VERDICTS)[number];
export type FitReason = "ok" | "vram" | "unified" | "memory" | "tightMemory" | "disk" | "noMeasurement";

/** An entry of the catalogue serves as it is. */
export interface FitInput {
	sizeBytes?: number;
	/** Tokens; missing or 0: not declared. */
	contextLength?: number;
}
export interface FitResult {
	verdict: FitVerdict;
	reason: FitReason;
	/** What the model takes while it runs; 0: its size isn't known. */
	requiredBytes: number;
	/** What that was compared with; 0: with nothing. */
	availableBytes: number;
}
type Machine = Pick<MachineProfile, "unifiedMemory" | "totalRamBytes" | "vramBytes" | "freeDiskBytes">;

const amount = (value: unknown): number => Number(value) || 0;
const contextBytes = ({ contextLength }: FitInput): number =>
	Math.min(contextLength || DEFAULT_CONTEXT, KV_CONTEXT_CAP) * KV_BYTES_PER_TOKEN;

const estimateRequiredBytes = (model: FitInput): number =>
	amount(model.sizeBytes) + contextBytes(model) + BASE_OVERHEAD_BYTES;

/** Both run at once, each in a server of its own; only the language model keeps a context. */
const estimateRequiredBytesForPair = (speech: FitInput, text: FitInput): number =>
	amount(speech.sizeBytes) + estimateRequiredBytes(text) + BASE_OVERHEAD_BYTES;

const unmeasured = (requiredBytes = 0): FitResult => ({
	verdict: "unknown",
	reason: "noMeasurement",
	requiredBytes,
	availableBytes: 0,
});

export function fitModel(model: FitInput | null, machine: Machine | null): FitResult {
	const size = amount(model?.sizeBytes);
	if (!model || size <= 0 || !machine) return unmeasured();
	return gradeAgainstMachine(estimateRequiredBytes(model), size, machine);
}

export function fitPair(speech: FitInput | null, text: FitInput | null, machine: Machine | null): FitResult {
	const sizes = [amount(speech?.sizeBytes), amount(text?.sizeBytes)] as const;
	if (!speech || !text || Math.min(...sizes) <= 0 || !machine) return unmeasured();
	return gradeAgainstMachine(estimateRequiredBytesForPair(speech, text), sizes[0] + sizes[1], machine);
}

/** The first rule that applies decides; a model exactly at a limit is within it. */
function gradeAgainstMachine(requiredBytes: number, diskBytes: number, machine: Machine): FitResult {
	const { unifiedMemory, freeDiskBytes } = machine;
	const grade = (verdict: FitVerdict, reason: FitReason, availableBytes: number): FitResult => ({
		verdict,
		reason,
		requiredBytes,
		availableBytes,
	});
	const isDiskKnown = Number.isFinite(freeDiskBytes) && freeDiskBytes > 0;
	if (isDiskKnown && freeDiskBytes < diskBytes * DISK_MARGIN) return grade("noDisk", "disk", freeDiskBytes);

	// What a card can't hold may still run in ordinary memory.
	const card = amount(machine.vramBytes);
	if (!unifiedMemory && card > 0 && requiredBytes <= card * VRAM_USABLE_FRACTION) {
		return grade("fits", "vram", card);
	}
	const memory = amount(machine.totalRamBytes);
	if (memory <= 0) return unmeasured(requiredBytes);
	const [available, comfortable, limit] = unifiedMemory
		? ([memory * UNIFIED_BUDGET_FRACTION, UNIFIED_COMFORTABLE_FRACTION, 1] as const)
		: ([memory, RAM_COMFORTABLE_FRACTION, RAM_LIMIT_FRACTION] as const);
	if (requiredBytes <= available * comfortable) return grade("fits", "ok", available);
	if (requiredBytes > available * limit) return grade("exceeds", "memory", available);
	return grade("tight", unifiedMemory ? "unified" : "tightMemory", available);
}

/** For a list that begins with what runs best. */
export const compareByFit = (a: FitVerdict, b: FitVerdict): number =>
	VERDICTS.indexOf(a) - VERDICTS.indexOf(b);
