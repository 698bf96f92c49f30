import { cpus } from "node:os";
import type { InferenceSession } from "onnxruntime-web";

export const THREADS = Math.min(4, Math.max(2, Math.floor((cpus().length || 4) / 2)));

/** The library comes with the first model. */
export const loadRuntime = () => import("onnxruntime-web");

export async function openModel(path: string): Promise<InferenceSession> {
	const { env, InferenceSession } = await loadRuntime();
	env.wasm.numThreads = THREADS;
	return InferenceSession.create(path, { executionMode: "sequential" });
}
