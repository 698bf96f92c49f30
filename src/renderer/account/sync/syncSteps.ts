import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { CloudNote } from "#types/cloudSync.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import type { createCloudServices, Page } from "./cloudServices.ts";

export interface SyncNeeds {
	bridge: AppBridge;
	cloud: ReturnType<typeof createCloudServices>;
	storage: Pick<Storage, "getItem" | "setItem">;
}
type CloudRow = Pick<CloudNote, "id" | "created_at" | "updated_at" | "deleted_at">;
interface LocalRow {
	id: number;
	updated_at?: string;
	deleted_at: string | null;
}

/** Whether a row is still as it was sent. What was changed on its way has to be sent once more. */
export const isAsSent = <Row>(sent: Row, now: Row | null | undefined): boolean =>
	JSON.stringify(now) === JSON.stringify(sent);

/** One failure doesn't keep the others back. */
export async function tryEach<Row>(
	rows: readonly Row[] | undefined,
	failure: string,
	run: (row: Row) => Promise<unknown>,
): Promise<void> {
	for (const row of rows ?? [])
		try {
			await run(row);
		} catch (error) {
			logger.error(failure, errorMessage(error), "sync");
		}
}

export const chunksOf = <Row>(rows: readonly Row[], size: number): Row[][] =>
	Array.from({ length: Math.ceil(rows.length / size) }, (_, at) => rows.slice(at * size, (at + 1) * size));

interface Pull<Cloud extends CloudRow, Local extends LocalRow> {
	kind: "folders" | "notes" | "conversations" | "transcriptions";
	/** Everything comes at once when absent. */
	pageSize?: number;
	failure: string;
	list(page: Page): Promise<Cloud[]>;
	find(row: Cloud): Promise<Local | null> | undefined;
	store(row: Cloud): Promise<unknown> | undefined;
	remove(id: number): Promise<unknown> | undefined;
	/** By the time of the last change when absent. */
	isWanted?(row: Cloud, local: Local | null): boolean;
}

/** The store counts whole seconds. */
const secondsOf = (time: string): number => Math.floor(parseStoreTime(time).getTime() / 1000);
const isNewer = (row: CloudRow, local: LocalRow | null): boolean =>
	!local?.updated_at || secondsOf(row.updated_at) > secondsOf(local.updated_at);

/** What has changed in the cloud since the last time. After a failure the next pull asks for the same again. */
export async function pull<Cloud extends CloudRow, Local extends LocalRow>(
	steps: Pull<Cloud, Local>,
	storage: SyncNeeds["storage"],
): Promise<void> {
	const { kind, pageSize = Number.POSITIVE_INFINITY, list, failure } = steps;
	const mark = `lastSyncedAt.${kind}`;
	const since = storage.getItem(mark) ?? undefined;
	const startedAt = new Date().toISOString();
	const limit = Number.isFinite(pageSize) ? pageSize : undefined;
	try {
		for (let cursor = since; ; ) {
			const rows = await list({ limit, [since ? "since" : "before"]: cursor });
			for (const row of rows) await take(row, steps);
			const last = rows.at(-1);
			const next = since ? last?.updated_at : last?.created_at;
			if (rows.length < pageSize || !next || next === cursor) break;
			cursor = next;
		}
		storage.setItem(mark, startedAt);
	} catch (error) {
		logger.error(failure, errorMessage(error), "sync");
	}
}

async function take<Cloud extends CloudRow, Local extends LocalRow>(
	row: Cloud,
	{ find, store, remove, isWanted = isNewer }: Pull<Cloud, Local>,
): Promise<void> {
	const local = (await find(row)) ?? null;
	if (row.deleted_at) await (local && remove(local.id));
	else if (!local?.deleted_at && isWanted(row, local)) await store(row); // a deletion here is still to be told
}
