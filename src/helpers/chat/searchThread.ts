import { join } from "node:path";
import { Worker } from "node:worker_threads";
import type { ShellApp } from "#types/shell.ts";
import type { SearchOperations } from "./searchOperations.ts";

export interface SearchQuestion {
	id: number;
	/** The store. */
	file: string;
	operation: keyof SearchOperations;
	args: unknown[];
}
export interface SearchAnswer {
	id: number;
	value?: unknown;
	error?: string;
}
interface Waiting {
	resolve(value: unknown): void;
	reject(error: Error): void;
}

/**
 * Searches in a thread of its own: reading through years of transcripts takes a second, and windows want their answers
 * meanwhile. It starts with the first question.
 */
export class SearchThread {
	private worker: Worker | null = null;
	private readonly waiting = new Map<number, Waiting>();
	private lastId = 0;

	constructor(
		private readonly store: { readonly db: { readonly name: string } | null },
		private readonly program: string,
	) {}

	/** Rejects when it can't be answered, also because the thread has ended. */
	ask<O extends keyof SearchOperations>(
		operation: O,
		...args: Parameters<SearchOperations[O]>
	): Promise<ReturnType<SearchOperations[O]>> {
		const file = this.store.db?.name;
		if (!file) return Promise.reject(new Error("Database not initialized"));
		const id = ++this.lastId;
		return new Promise((resolve, reject) => {
			this.waiting.set(id, { resolve: resolve as Waiting["resolve"], reject });
			this.worker ??= this.start();
			this.worker.postMessage({ id, file, operation, args } satisfies SearchQuestion);
		});
	}

	async stop(): Promise<void> {
		await this.worker?.terminate();
	}

	private start(): Worker {
		const worker = new Worker(this.program);
		let failure = new Error("The search has ended");
		worker.unref();
		worker.on("message", ({ id, value, error }: SearchAnswer) => {
			const asked = this.waiting.get(id);
			this.waiting.delete(id);
			if (error === undefined) asked?.resolve(value);
			else asked?.reject(new Error(error));
		});
		worker.on("error", (error: Error) => (failure = error));
		worker.on("exit", () => {
			if (this.worker === worker) this.worker = null;
			for (const { reject } of this.waiting.values()) reject(failure);
			this.waiting.clear();
		});
		return worker;
	}
}

export const searchProgram = ({ appPath }: Pick<ShellApp, "appPath">): string =>
	join(appPath, "dist", "main", "searchWorker.js");
