import { chmodSync, rmSync, type Stats, statfsSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import BetterSqlite, { type Database } from "better-sqlite3";
import { secureFile } from "#helpers/app/configuration/secureFile.ts";
import { type NoteTreeStore, noteTreeStore } from "#helpers/store/notes/noteTreeStore.ts";
import type { Flag } from "#types/store.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { MAX_AUDIO_RETENTION_DAYS } from "#utils/store/clampAudioRetentionDays.ts";
import { type BrewsStore, brewsStore } from "./brews/brews.ts";
import { type VeskTasksStore, veskTasksStore } from "./brews/veskTasks.ts";
import {
	type CalendarAccountsStore,
	type CalendarTokenStore,
	calendarAccountsStore,
} from "./calendar/accounts.ts";
import { type CaptureModesStore, captureModesStore } from "./calendar/captureModes.ts";
import { type ContactsStore, contactsStore } from "./calendar/contacts.ts";
import { type CalendarEventsStore, calendarEventsStore } from "./calendar/events.ts";
import { type CataloguesStore, cataloguesStore } from "./catalogue/catalogues.ts";
import { type ConnectionsStore, connectionsStore } from "./catalogue/connections.ts";
import { type CloudSyncStore, cloudSyncStore } from "./cloudSync.ts";
import { type ConversationsStore, conversationsStore } from "./conversations.ts";
import { type DashboardStore, dashboardStore } from "./dashboard.ts";
import { type DictionaryStore, dictionaryStore } from "./dictionary.ts";
import { type FoldersStore, foldersStore } from "./notes/folders.ts";
import { type NotesStore, notesStore } from "./notes/notes.ts";
import { type SearchStore, searchStore } from "./notes/search.ts";
import { type SpeakerNamesStore, speakerNamesStore } from "./notes/speakerNames.ts";
import { type MirroredPreferences, type PreferencesStore, preferencesStore } from "./preferences.ts";
import { type GroupsStore, groupsStore } from "./recordings/groups.ts";
import { type JobsStore, jobsStore } from "./recordings/jobs.ts";
import { type RecordingMovesStore, recordingMovesStore } from "./recordings/recordingMoves.ts";
import { type TranscriptionsStore, transcriptionsStore } from "./recordings/transcriptions.ts";
import { DamagedStore, isDamage } from "./rescue/damagedStore.ts";
import { type Rescued, rescueStore } from "./rescue/rescueStore.ts";
import { migrate } from "./schema/migrate.ts";
import { prepareWriting } from "./schema/prepareWriting.ts";
import { type StoreContext, type StoreLog, storeContext } from "./storeContext.ts";

interface StoreOptions {
	/** The database file, or ":memory:". */
	file: string;
	log: StoreLog;
	calendarTokens: CalendarTokenStore;
	/** An operation found that the file is damaged. Told once. */
	onDamage?(): void;
}

/** What is written together reaches the disk together. */
const SECURE_MS = 100;
/** So long SQLite waits for whoever else uses the file. */
const BUSY_MS = 5000;
/** Less room isn't worth a moment of waiting. */
const WORTH_BYTES = 50_000_000;

/** Development runs never touch the user's own data. */
export const databaseFile = (dataPath: string): string =>
	join(dataPath, process.env.NODE_ENV === "development" ? "transcriptions-dev.db" : "transcriptions.db");

// oxlint-disable-next-line typescript/no-unsafe-declaration-merging -- the constructor assigns the operations
export interface DatabaseManager
	extends BrewsStore,
		CalendarAccountsStore,
		CalendarEventsStore,
		CaptureModesStore,
		CataloguesStore,
		CloudSyncStore,
		ConnectionsStore,
		ContactsStore,
		ConversationsStore,
		DashboardStore,
		DictionaryStore,
		FoldersStore,
		GroupsStore,
		JobsStore,
		NotesStore,
		NoteTreeStore,
		Pick<StoreContext, "transaction">,
		PreferencesStore,
		RecordingMovesStore,
		SearchStore,
		SpeakerNamesStore,
		TranscriptionsStore,
		VeskTasksStore {}

/**
 * All that the user owns, in one SQLite file. Every operation is synchronous and tells nobody: windows hear of changes
 * from the handlers that call it.
 */
// oxlint-disable-next-line typescript/no-unsafe-declaration-merging -- the constructor assigns the operations
export class DatabaseManager implements MirroredPreferences {
	/** Closed from outside when the user resets the application. */
	db: Database | null = null;
	defaultAutoGenerateBrews: Flag = 1;
	brewContextDefaults = {
		brewContextIncludePriorBrews: false,
		brewContextIncludeLinkedChat: false,
		brewContextPriorBrewCount: 2,
		brewContextBudgetPercent: 15,
	};
	audioRetentionDays = MAX_AUDIO_RETENTION_DAYS;
	/** As the file system knows the open file; in the memory there is none. */
	private fileNumber: number | undefined;
	private isDamageTold = false;
	private securing: NodeJS.Timeout | undefined;

	constructor(private readonly options: StoreOptions) {
		const ctx = storeContext(this, options.log, {
			onDamage: () => this._foundDamage(),
			onWrite: () => {
				this._requireFile();
				this._secure();
			},
		});
		const notes = notesStore(ctx, this);
		const recordings = transcriptionsStore(ctx);
		const jobs = jobsStore(ctx);
		const brews = brewsStore(ctx, notes);
		const speakerNames = speakerNamesStore(ctx);
		Object.assign(
			this,
			{ transaction: ctx.transaction },
			notes,
			noteTreeStore(ctx, notes, recordings, brews),
			foldersStore(ctx, brews),
			searchStore(ctx),
			speakerNames,
			recordings,
			groupsStore(ctx),
			jobs,
			recordingMovesStore(ctx, { brews, notes, recordings, jobs, speakerNames }),
			dictionaryStore(ctx),
			dashboardStore(ctx),
			veskTasksStore(ctx),
			brews,
			conversationsStore(ctx),
			calendarAccountsStore(ctx, options.calendarTokens),
			calendarEventsStore(ctx),
			captureModesStore(ctx),
			contactsStore(ctx),
			cataloguesStore(ctx),
			connectionsStore(ctx),
			cloudSyncStore(ctx, this),
			preferencesStore(ctx, this),
		);
		this.initDatabase();
	}

	private _foundDamage(): void {
		if (this.isDamageTold) return;
		this.isDamageTold = true;
		this.options.onDamage?.();
	}

	/** SQLite would go on writing into a file that was deleted or replaced, and all of it would be gone at the end. */
	private _requireFile(): void {
		const { file } = this.options;
		if (this._findFile()?.ino !== this.fileNumber) throw new Error(`${file} was moved or deleted`);
	}
	private _findFile(): Stats | undefined {
		return statSync(this.options.file, { throwIfNoEntry: false });
	}

	/** The database's own setting would have everybody wait for the disk. */
	private _secure(): void {
		if (this.securing) return;
		this.securing = setTimeout(() => {
			this.securing = undefined;
			secureFile(`${this.options.file}-wal`);
		}, SECURE_MS).unref();
	}

	/** What was deleted can be read there, too. False while somebody reads the store: nobody waits for them. */
	emptyLog(): boolean {
		if (!this.db?.open) return true;
		this.db.pragma("busy_timeout = 0");
		const isBusy = this.db.pragma("wal_checkpoint(TRUNCATE)", { simple: true }) === 1;
		this.db.pragma(`busy_timeout = ${BUSY_MS}`);
		return !isBusy;
	}

	/** Deleted notes leave empty pages in the file. To write it anew takes seconds, so this is for the end of the application. */
	giveRoomBack(): void {
		const { db } = this;
		if (!db?.open) return;
		const count = (name: string) => Number(db.pragma(name, { simple: true }));
		const [empty, all, size] = [count("freelist_count"), count("page_count"), count("page_size")];
		if (empty * size < WORTH_BYTES || empty < all / 2) return;
		const { bavail, bsize } = statfsSync(dirname(this.options.file));
		if (bavail * bsize < 2 * (all - empty) * size + WORTH_BYTES) return; // it needs room itself
		db.exec("VACUUM");
		this.emptyLog();
	}

	/** Puts a new store, with all that can still be read, in the place of the damaged one. */
	rescue(): Rescued {
		this.db?.close();
		try {
			return rescueStore(this.options.file);
		} finally {
			this.initDatabase(); // without room for a new one it is the damaged one again
		}
	}

	/** Opens the file and brings it up to date; a file that can't be used stops the application's start. */
	initDatabase(): true {
		const { file, log } = this.options;
		let isNew = false;
		try {
			const size = this._findFile()?.size;
			isNew = size === undefined;
			// SQLite would begin anew, and delete the log that may have the last words.
			if (size === 0) throw new DamagedStore(file, new Error("The file is empty"));
			this.db = new BetterSqlite(file, { timeout: BUSY_MS });
			this.fileNumber = this._findFile()?.ino;
			// People copy it to disks that others read. SQLite gives the files beside it the same rights.
			if (this.fileNumber !== undefined)
				attempt(log, { failure: "Others may read the store", scope: "database" }, () =>
					chmodSync(file, 0o600),
				);
			prepareWriting(this.db);
			migrate(this.db, log);
			this.loadPreferences();
			return true;
		} catch (error) {
			log.error("Database initialization failed", { error: errorMessage(error) }, "database");
			this.db?.close();
			this.db = null;
			if (isNew) this.cleanup(); // the next start would take an empty one for damaged
			throw isDamage(error) ? new DamagedStore(file, error) : error;
		}
	}

	/** Closes the store and deletes its file. */
	cleanup(): void {
		const { file, log } = this.options;
		attempt(log, { failure: "Error closing database", scope: "database" }, () => this.db?.close());
		this.db = null;
		attempt(log, { failure: "Error deleting database file", scope: "database" }, () =>
			rmSync(file, { force: true }),
		);
	}
}
