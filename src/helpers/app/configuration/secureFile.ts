import { close, fdatasync, open } from "node:fs";

/** The system takes half a minute or more to bring a file to the disk, and an empty battery is a crash, too. Nobody waits for it. */
export function secureFile(path: string): void {
	open(path, "r+", (error, file) => {
		if (!error) fdatasync(file, () => close(file, () => {}));
	});
}
