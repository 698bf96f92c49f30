/*
 * Hands questions about the stored transcripts to a worker program and gives back its answers.
 * `ask` packs the store's path, the name of an operation and its arguments into one message; the
 * worker opens the file by that path itself, as a database connection can't be passed between
 * threads.
 */
import { join } from "node:path";
import { WorkerThread } from "#helpers/app/processes/workerThread.ts";
import type { ShellApp } from "#types/shell.ts";
import type { SearchOperations } from "./searchOperations.ts";

export interface SearchQuestion {
	/** The store. */
	file: string;
	operation: keyof SearchOperations;
	args: unknown[];
}

/**
 * Searches in a thread of its own: reading through years of transcripts takes a second, and windows want their answers
 * meanwhile.
 */
export class SearchThread {
	private readonly thread: WorkerThread;

	constructor(
		private readonly store: { readonly db: { readonly name: string } | null },
		program: string,
	) {
		this.thread = new WorkerThread(program, "The search");
	}

	async ask<O extends keyof SearchOperations>(
		operation: O,
		...args: Parameters<SearchOperations[O]>
	): Promise<ReturnType<SearchOperations[O]>> {
		// Read anew for each question: while no database is open, it fails here and nothing
		// reaches the thread.
		const file = this.store.db?.name;
		if (!file) throw new Error("Database not initialized");
		const question: SearchQuestion = { file, operation, args };
		return (await this.thread.ask(question)) as ReturnType<SearchOperations[O]>;
	}

	stop(): Promise<void> {
		return this.thread.stop();
	}
}

export const searchProgram = ({ appPath }: Pick<ShellApp, "appPath">): string =>
	join(appPath, "dist", "main", "searchWorker.js");
