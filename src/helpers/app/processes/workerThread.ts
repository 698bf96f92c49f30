/*
 * Runs a program in a worker thread and turns the messages to and from it into promises. A
 * question gets the next number, and the thread sends that number back with a value or an error,
 * which settles the promise waiting under it. The thread is started by the first question, and
 * again by the next one after it has exited. An exit rejects whatever still waits, so no caller is
 * left hanging by a thread that died.
 */
import { parentPort, Worker } from "node:worker_threads";
import { errorMessage } from "#utils/lib/errorMessage.ts";

interface Question {
	id: number;
	asked: unknown;
}
interface Answer {
	id: number;
	value?: unknown;
	error?: string;
}
interface Waiting {
	resolve(value: unknown): void;
	reject(error: Error): void;
}

/** Answers in a thread of its own, in the order of the questions. It starts with the first one. */
export class WorkerThread {
	private worker: Worker | null = null;
	private readonly waiting = new Map<number, Waiting>();
	private lastId = 0;

	constructor(
		private readonly program: string,
		private readonly name: string,
	) {}

	/** Rejects when it can't be answered, also because the thread has ended. */
	ask(asked: unknown): Promise<unknown> {
		const id = ++this.lastId;
		return new Promise((resolve, reject) => {
			this.waiting.set(id, { resolve, reject });
			this.worker ??= this._start();
			this.worker.postMessage({ id, asked } satisfies Question);
		});
	}

	async stop(): Promise<void> {
		await this.worker?.terminate();
	}

	private _start(): Worker {
		const worker = new Worker(this.program);
		let failure = new Error(`${this.name} has ended`);
		// An idle thread must not keep the process from exiting.
		worker.unref();
		worker.on("message", ({ id, value, error }: Answer) => {
			const asked = this.waiting.get(id);
			this.waiting.delete(id);
			if (error === undefined) asked?.resolve(value);
			else asked?.reject(new Error(error));
		});
		// Node reports an uncaught error before the exit, so the exit below rejects with this
		// cause instead of the general message.
		worker.on("error", (error: Error) => (failure = error));
		worker.on("exit", () => {
			if (this.worker === worker) this.worker = null;
			for (const { reject } of this.waiting.values()) reject(failure);
			this.waiting.clear();
		});
		return worker;
	}
}

/** In the thread itself. */
export function answerQuestions(answer: (asked: never) => unknown): void {
	parentPort?.on("message", ({ id, asked }: Question) => {
		let answered: Answer;
		try {
			// The answer isn't awaited and has to be a value that can be posted, which a promise
			// can't.
			answered = { id, value: answer(asked as never) };
		} catch (error) {
			answered = { id, error: errorMessage(error) };
		}
		parentPort?.postMessage(answered);
	});
}
