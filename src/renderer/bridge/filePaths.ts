import { SHELL_CHANNELS } from "#utils/ipc/wire.ts";
import type { PageTransport } from "./pageTransport.ts";

/**
 * Pages ask for a file's path at once, but only the main process can learn it. So events that bring files
 * are held back until the paths are known, and then sent again.
 */
export function learnFilePaths(
	transport: Pick<PageTransport, "request" | "objects">,
): (file: File) => string {
	const paths = new WeakMap<File, string>();
	let lastKey = 0;
	const learn = async (files: File[]): Promise<void> => {
		const key = `files-${++lastKey}`;
		transport.objects.set(key, files);
		try {
			const found = (await transport.request(SHELL_CHANNELS.filePaths, [key, files.length])) as string[];
			files.forEach((file, index) => void paths.set(file, found[index] ?? ""));
		} catch (error) {
			reportError(error); // the page still gets its files, without paths
		} finally {
			transport.objects.delete(key);
		}
	};

	addEventListener(
		"change",
		(event) => {
			const { target } = event;
			const files = target instanceof HTMLInputElement ? [...(target.files ?? [])] : [];
			if (!event.isTrusted || files.length === 0) return;
			event.stopImmediatePropagation();
			void learn(files).then(() => target?.dispatchEvent(new Event("change", { bubbles: true })));
		},
		true,
	);
	addEventListener(
		"drop",
		(event) => {
			const files = [...(event.dataTransfer?.files ?? [])];
			if (!event.isTrusted || files.length === 0) return;
			event.preventDefault();
			event.stopImmediatePropagation();
			const { target, clientX, clientY } = event;
			const dataTransfer = new DataTransfer();
			for (const file of files) dataTransfer.items.add(file);
			const again = { dataTransfer, clientX, clientY, bubbles: true, cancelable: true, composed: true };
			void learn(files).then(() => target?.dispatchEvent(new DragEvent("drop", again)));
		},
		true,
	);
	return (file) => paths.get(file) ?? "";
}
