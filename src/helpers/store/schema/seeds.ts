import type { Database } from "better-sqlite3";
import {
	DEFAULT_VESK_TASK_KEY,
	installedSeedGeneration,
	LEGACY_BUILTIN_TRANSLATION_KEY,
	VESK_TASK_PRESETS,
	VESK_TASK_SEED_MARKER,
} from "#config/veskTaskPresets.ts";
import type { Once } from "./migrate.ts";

export function seedFolders(db: Database): void {
	// Deleted folders count: who had one is not new here.
	if (db.prepare("SELECT 1 FROM folders LIMIT 1").get()) return;
	db.exec("INSERT INTO folders (name, is_default, sort_order) VALUES ('Personal', 1, 0), ('Meetings', 1, 1)");
}

/** Presets are refreshed at every start. That loses no edit: editing a built-in VeskTask makes a copy. */
export function seedVeskTasks(db: Database, once: Once): void {
	// Before seeding, so that the built-in of the first releases isn't given out a second time.
	db.prepare(
		`UPDATE actions SET translation_key = ?, icon = 'list-checks'
		WHERE is_builtin = 1 AND (translation_key IS NULL OR translation_key = ?)`,
	).run(DEFAULT_VESK_TASK_KEY, LEGACY_BUILTIN_TRANSLATION_KEY);

	const refresh = db.prepare(
		`UPDATE actions SET name = :name, description = :description, prompt = :prompt, icon = :icon,
			sort_order = :sortOrder, updated_at = CURRENT_TIMESTAMP
		WHERE is_builtin = 1 AND translation_key = :translationKey
			AND (name, description, prompt, icon, sort_order)
				IS NOT (:name, :description, :prompt, :icon, :sortOrder)`,
	);
	const presets = VESK_TASK_PRESETS.map((preset) => ({ ...preset, isDefault: preset.isDefault ? 1 : 0 }));
	for (const preset of presets) refresh.run(preset);

	once(VESK_TASK_SEED_MARKER, () => {
		const meta = db.prepare<[string], { value: string }>("SELECT value FROM app_meta WHERE key = ?");
		const installed = installedSeedGeneration((key) => meta.get(key)?.value ?? null);
		const insert = db.prepare(
			`INSERT INTO actions (name, description, prompt, icon, is_builtin, is_default, sort_order, translation_key)
			SELECT :name, :description, :prompt, :icon, 1, :isDefault, :sortOrder, :translationKey
			WHERE NOT EXISTS (SELECT 1 FROM actions WHERE translation_key = :translationKey)`,
		);
		for (const preset of presets) if (preset.since > installed) insert.run(preset);
	});
	repairDefaultVeskTask(db);
}

/** A single mark is the user's choice and stays where it is. */
function repairDefaultVeskTask(db: Database): void {
	const first = (query: string, ...values: unknown[]) =>
		db.prepare<unknown[], { id: number }>(`SELECT id FROM actions WHERE ${query} LIMIT 1`).get(...values);
	const marked = db
		.prepare<[], { n: number }>("SELECT count(*) AS n FROM actions WHERE is_default = 1")
		.get();
	if (marked?.n === 1) return;
	const target =
		first("translation_key = ? ORDER BY id", DEFAULT_VESK_TASK_KEY) ??
		first("is_builtin = 1 ORDER BY sort_order, created_at");
	if (target) db.prepare("UPDATE actions SET is_default = (id = ?)").run(target.id);
}
