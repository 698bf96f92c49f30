import type { GpuPurpose } from "#types/engines.ts";

/** Which graphics card a local engine runs on; nothing where there is no choice. */
export function GpuDeviceSelect(_props: { purpose: GpuPurpose }) {
	return null;
}
