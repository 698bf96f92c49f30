import { delimiter, dirname } from "node:path";

const LIBRARY_PATHS: Partial<Record<NodeJS.Platform, string>> = {
	darwin: "DYLD_LIBRARY_PATH",
	win32: "PATH",
};

/**
 * For a server whose libraries lie beside it.
 * @param gpu the one NVIDIA card that it may use, as `nvidia-smi` counts them
 */
export function engineEnvironment(command: string, gpu?: string): NodeJS.ProcessEnv {
	const name = LIBRARY_PATHS[process.platform] ?? "LD_LIBRARY_PATH";
	const folders = [dirname(command), process.env[name]].filter(Boolean).join(delimiter);
	// By itself, CUDA counts the fastest card first.
	const cards = { CUDA_DEVICE_ORDER: "PCI_BUS_ID", CUDA_VISIBLE_DEVICES: gpu };
	return { ...process.env, [name]: folders, ...(gpu && cards) };
}
