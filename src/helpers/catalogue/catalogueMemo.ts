import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";

interface Merged {
	added: number;
	overridden: number;
	dropped: number;
}
interface MemoNeeds<Row, T> {
	/** As the log names it. */
	name: string;
	log: Log;
	readRows: () => Row[];
	/** Without rows it answers what is built in. */
	merge: (rows: Row[]) => T;
}

/** Hosted rows laid over what is built in: worked out when it is first asked for, and kept until it is dropped. */
export function catalogueMemo<Row, T extends Merged>({ name, log, readRows, merge }: MemoNeeds<Row, T>) {
	let value: T | null = null;
	const work = (): T => {
		try {
			const rows = readRows();
			const merged = merge(rows);
			const { added, overridden, dropped } = merged;
			if (rows.length > 0) log.info(`${name} merged`, { added, overridden, dropped }, "startup");
			return merged;
		} catch (error) {
			log.error(`${name} merge threw; using what is built in`, { error: errorMessage(error) }, "startup");
			return merge([]);
		}
	};
	return {
		get: (): T => (value ??= work()),
		drop: (): void => {
			value = null;
		},
	};
}
