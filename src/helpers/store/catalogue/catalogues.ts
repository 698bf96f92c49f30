/*
 * Caches hosted catalogue tables in the local database and reads them back in the form the
 * application uses. For each table a map of converters says what a hosted value becomes. `cache`
 * turns such a map into an update method that checks the rows, then empties and refills the table
 * in one transaction; `read` turns a query into a method that answers with an empty list on
 * failure. Flags are stored as numbers and lists as JSON, and the getters turn them back.
 */
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type {
	CloudModelCatalogRow,
	CloudModelRow,
	IntegrationCatalogRow,
	LocalModelCatalogRow,
	ModelTierCatalogRow,
} from "#types/catalogues.ts";
import type { Flag } from "#types/store.ts";

/** A row of the hosted database, under its column names. */
type HostedRow = Record<string, unknown>;
/**
 * `skipped` tells that the cache was left as it was, which still counts as success.
 */
type CacheUpdated = { success: true; skipped?: true } | { success: false; error: string };

/** What each column makes of the hosted column with its name. */
type Columns<T> = { [Name in keyof T]: (value: unknown) => T[Name] };

/**
 * The cast hides that a missing value becomes null. It is left to the table to refuse it, which
 * fails the whole update and keeps the old rows.
 */
const asGiven = (value: unknown) => (value ?? null) as string;
/**
 * Nothing is converted: an empty string and a missing value become null, and anything else passes
 * as it is.
 */
const text = <T extends string = string>(value: unknown) =>
	(value === "" ? null : (value ?? null)) as T | null;
const textOr =
	<T extends string>(usual: T) =>
	(value: unknown) =>
		text<T>(value) ?? usual;
/**
 * `Number.isFinite` doesn't convert, so the string "8" becomes null while 0 stays 0.
 */
const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);
/**
 * Only what isn't a number gets the usual value; a priority of 0 is kept.
 */
const numberOr = (usual: number) => (value: unknown) => number(value) ?? usual;
/**
 * A missing value becomes 0 and can't be told from a no afterwards. Columns that need the
 * difference use `opinion`.
 */
const flag = (value: unknown): Flag => (value ? 1 : 0);
/** null leaves the shipped value standing. */
const opinion = (value: unknown) => (value == null ? null : flag(value));

/**
 * There is no column for the model id. It is kept as a part of `id`, which `storeCloudModels`
 * adds.
 */
const cloudModel: Columns<Omit<CloudModelRow, "id">> = {
	provider_id: asGiven,
	scope_type: asGiven,
	model_name: asGiven,
	model_type: asGiven,
	description: asGiven,
	// Zero and less count as unknown here, whereas `cloudModelInfo` keeps a 0.
	context_length: (value) => (Number(value) > 0 ? number(value) : null),
};
const cloudModelInfo: Columns<Omit<CloudModelCatalogRow, "id">> = {
	provider_id: asGiven,
	model_id: asGiven,
	model_name: text,
	model_type: textOr("llm"),
	description: text,
	description_key: text,
	context_length: number,
	token_param: text,
	supports_temperature: opinion,
	supports_thinking: opinion,
	recommended: opinion,
	streaming: opinion,
	status: textOr("active"),
	priority: number,
};
/**
 * `recommended` and `supports_thinking` are plain yes or no in this table, so the getter can
 * compare them with 1.
 */
const localModel: Columns<LocalModelCatalogRow> = {
	id: asGiven,
	kind: asGiven,
	provider_id: text,
	provider_name: text,
	base_url: text,
	prompt_template: text,
	name: text,
	description: text,
	description_key: text,
	file_name: text,
	hf_repo: text,
	download_url: text,
	size_bytes: number,
	sha256: text,
	quantization: text,
	context_length: number,
	recommended: flag,
	supports_thinking: flag,
	status: textOr("active"),
	priority: numberOr(100),
};
const modelTier: Columns<ModelTierCatalogRow> = {
	id: asGiven,
	stt_kind: textOr("whisper"),
	stt_model_id: text,
	llm_model_id: text,
	name_key: text,
	tagline_key: text,
	name: text,
	tagline: text,
	status: textOr("active"),
	priority: numberOr(100),
};
const integration: Columns<IntegrationCatalogRow> = {
	slug: asGiven,
	display_name: asGiven,
	auth_kind: textOr("user-token"),
	// Whatever comes is stored as JSON, and a missing list as `[]`. Whether it is a list is only
	// checked by `parseList` when it is read.
	capabilities: (list) => JSON.stringify(list ?? []),
	status: textOr("active"),
	priority: numberOr(100),
};

export type CataloguesStore = ReturnType<typeof cataloguesStore>;

/** Copies of hosted tables, replaced whole and never emptied by a failure. Nothing here raises. */
export const cataloguesStore = (ctx: StoreContext) => {
	/** Rows without one of the `keys` are left out. A later row replaces one with the same key. */
	const cache = <T extends object>(
		table: string,
		columns: Columns<T>,
		keys: readonly (keyof T & string)[],
		refuse: (rows: readonly HostedRow[]) => CacheUpdated | null,
		more: (row: HostedRow) => object = () => ({}),
	) =>
		ctx.attemptOr(
			`Error updating ${table.replaceAll("_", " ")}`,
			"database",
			(error): CacheUpdated => ({ success: false, error }),
			(rows: readonly HostedRow[]): CacheUpdated =>
				refuse(rows) ??
				ctx.transaction(() => {
					// Deleting within the transaction is what protects the old rows: if an insert
					// fails, the deletion is undone with it.
					ctx.sql(`DELETE FROM ${table}`).run();
					// A key that is empty or 0 counts as missing. Without any `keys` only empty
					// entries of the list are dropped.
					const whole = rows.filter((row) => row && keys.every((key) => row[key]));
					// What `more` gives is spread last, so it can add a column such as `id` or
					// override a converted one such as `display_name`.
					for (const row of whole) insert(table, { ...fill(columns, row), ...more(row) });
					return { success: true };
				}),
		);
	const insert = (table: string, row: object) => {
		// The column names become part of the SQL text, so they have to come from the converter
		// maps and `more`, not from the hosted row. The values are bound by name.
		const names = Object.keys(row);
		const values = names.map((name) => `:${name}`);
		ctx.sql(`INSERT OR REPLACE INTO ${table} (${names.join(", ")}) VALUES (${values.join(", ")})`).run(row);
	};
	// An empty array passes, and the table is then emptied.
	const refuseOthers = (rows: unknown): CacheUpdated | null =>
		Array.isArray(rows) ? null : { success: false, error: "rows must be an array" };
	/** These are never empty on the server, so an empty answer says nothing. */
	const skipEmpty = (rows: unknown): CacheUpdated | null =>
		Array.isArray(rows) && rows.length > 0 ? null : { success: true, skipped: true };
	const read = <Stored, Answer>(name: string, query: string, answer: (row: Stored) => Answer) =>
		ctx.attemptOr(
			`Error ${name}`,
			"database",
			(): Answer[] => [],
			() => ctx.sql<Stored>(query).all().map(answer),
		);

	// The id joins provider, scope and model, as in `p:chat:a:b`. `getCloudModels` drops the first
	// two parts and joins the rest to `a:b` again, so a provider or scope with a colon in it would
	// break the model id.
	const storeCloudModels = cache("cloud_models", cloudModel, [], skipEmpty, (row) => ({
		id: cloudModelId(row),
	}));

	return {
		updateCloudModelCatalog: cache(
			"cloud_model_catalog",
			cloudModelInfo,
			["provider_id", "model_id"],
			skipEmpty,
			(row) => ({ id: [row.provider_id, row.model_id].join(":") }),
		),
		getCloudModelCatalog: read(
			"reading cloud model catalog",
			"SELECT * FROM cloud_model_catalog ORDER BY provider_id, model_id",
			({ id: _id, ...row }: CloudModelCatalogRow) => ({
				...row,
				supports_temperature: toBoolean(row.supports_temperature),
				supports_thinking: toBoolean(row.supports_thinking),
				recommended: toBoolean(row.recommended),
				streaming: toBoolean(row.streaming),
			}),
		),

		updateLocalModelCatalog: cache("local_model_catalog", localModel, ["id", "kind"], refuseOthers),
		getLocalModelCatalog: read(
			"reading local model catalog",
			"SELECT * FROM local_model_catalog ORDER BY priority, id",
			(row: LocalModelCatalogRow) => ({
				...inCamelCase(row),
				recommended: row.recommended === 1,
				supportsThinking: row.supports_thinking === 1,
			}),
		),

		updateModelTierCatalog: cache("model_tier_catalog", modelTier, ["id"], refuseOthers),
		getModelTierCatalog: read(
			"reading model tier catalog",
			"SELECT * FROM model_tier_catalog ORDER BY priority, id",
			inCamelCase<ModelTierCatalogRow>,
		),

		updateIntegrationCatalog: cache("integration_catalog", integration, ["slug"], refuseOthers, (row) => ({
			display_name: row.display_name || row.slug,
		})),
		getIntegrationCatalog: read(
			"reading integration catalog",
			"SELECT * FROM integration_catalog ORDER BY priority, slug",
			(row: IntegrationCatalogRow) => ({ ...row, capabilities: parseList(row.capabilities) }),
		),

		/** Of rows with the same key the first one counts here. */
		updateCloudModels: (rows: readonly HostedRow[]): CacheUpdated => {
			// `insert` alone would let the last duplicate win, so later ones are filtered out
			// before it.
			const seen = new Set<string>();
			// `add` returns the set, which is truthy, so a new key is noted and its row accepted
			// in one go.
			const isFirst = (row: HostedRow) => row && !seen.has(cloudModelId(row)) && seen.add(cloudModelId(row));
			// What isn't an array is handed on as it is, and `skipEmpty` then answers that it was
			// skipped.
			return storeCloudModels(Array.isArray(rows) ? rows.filter(isFirst) : rows);
		},
		getCloudModels: read(
			"getting cloud models",
			"SELECT * FROM cloud_models ORDER BY rowid",
			({ id, ...row }: CloudModelRow) => ({
				...row,
				model_id: id.includes(":") ? id.split(":").slice(2).join(":") : id,
			}),
		),
	};
};

/**
 * Walks the converters and not the row: hosted columns that aren't known here are dropped, and a
 * missing one reaches its converter as undefined and becomes null or the usual value.
 */
const fill = <T extends object>(columns: Columns<T>, row: HostedRow): T =>
	Object.fromEntries(
		Object.entries<(value: unknown) => unknown>(columns).map(([name, convert]) => [name, convert(row[name])]),
	) as T;

/**
 * Null stays null, so that "not said" isn't read as false.
 */
const toBoolean = (stored: Flag | null) => (stored === null ? null : stored === 1);

/**
 * Has to follow the same rule as the replacement in `inCamelCase`, or the types would promise
 * other names than the object has. `stt_model_id` splits into `stt` and `model_id`, the rest
 * becomes `modelId`, and together they give `sttModelId`.
 */
type CamelCase<Name extends string> = Name extends `${infer First}_${infer Rest}`
	? `${First}${Capitalize<CamelCase<Rest>>}`
	: Name;
/** As the shipped catalogue names its fields, which the rows are laid over. */
const inCamelCase = <T extends object>(row: T) =>
	Object.fromEntries(
		Object.entries(row).map(([name, value]) => [
			name.replace(/_(\w)/g, (_match, letter: string) => letter.toUpperCase()),
			value,
		]),
	) as { [Name in keyof T & string as CamelCase<Name>]: T[Name] };

/** Without a model it stands for every model of the provider. */
const cloudModelId = (row: HostedRow) => [row.provider_id, row.scope_type, row.model_id].join(":");

/**
 * Valid JSON that isn't a list, such as `"text"`, gives an empty list just like text that can't be
 * parsed. One bad row therefore doesn't fail the reading of the whole catalogue. The entries
 * themselves aren't checked.
 */
function parseList(stored: string): string[] {
	try {
		const value: unknown = JSON.parse(stored);
		return Array.isArray(value) ? value : [];
	} catch {
		return []; // edited by hand: the shipped list stands
	}
}
