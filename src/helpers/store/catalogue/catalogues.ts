import type { StoreContext } from "#helpers/store/context.ts";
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
export type CacheUpdated = { success: true; skipped?: true } | { success: false; error: string };

const text = (value: unknown) => (value === "" ? null : (value ?? null)) as string | null;
const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);
const flag = (value: unknown): Flag => (value ? 1 : 0);
/** null leaves the shipped value standing. */
const opinion = (value: unknown) => (value == null ? null : flag(value));
const toBoolean = (stored: Flag | null) => (stored === null ? null : stored === 1);

export type CataloguesStore = ReturnType<typeof cataloguesStore>;

/** Copies of hosted tables, replaced whole and never emptied by a failure. Nothing here raises. */
export const cataloguesStore = (ctx: StoreContext) => {
	/** `fill` answers null for a row without its key. A later row replaces one with the same key. */
	const cache = <T extends object>(
		table: string,
		name: string,
		fill: (row: HostedRow) => T | null,
		refuse: (rows: readonly HostedRow[]) => CacheUpdated | null,
	) =>
		ctx.attemptOr(
			`Error updating ${name}`,
			"database",
			(error): CacheUpdated => ({ success: false, error }),
			(rows: readonly HostedRow[]): CacheUpdated =>
				refuse(rows) ??
				ctx.transaction(() => {
					ctx.sql(`DELETE FROM ${table}`).run();
					for (const row of rows) {
						const filled = row && fill(row);
						if (!filled) continue;
						const columns = Object.keys(filled);
						ctx
							.sql(
								`INSERT OR REPLACE INTO ${table} (${columns.join(", ")})
								VALUES (${columns.map((column) => `:${column}`).join(", ")})`,
							)
							.run(filled);
					}
					return { success: true };
				}),
		);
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

	const storeCloudModels = cache<CloudModelRow>(
		"cloud_models",
		"cloud models",
		(row) => ({
			id: cloudModelId(row),
			provider_id: row.provider_id as string,
			scope_type: row.scope_type as string,
			model_name: row.model_name as string,
			model_type: row.model_type as string,
			description: text(row.description),
			context_length: Number(row.context_length) > 0 ? number(row.context_length) : null,
		}),
		skipEmpty,
	);

	return {
		updateCloudModelCatalog: cache<CloudModelCatalogRow>(
			"cloud_model_catalog",
			"cloud model catalog",
			(row) =>
				row.provider_id && row.model_id
					? {
							id: [text(row.provider_id), text(row.model_id)].join(":"),
							provider_id: row.provider_id as string,
							model_id: row.model_id as string,
							model_name: text(row.model_name),
							model_type: text(row.model_type) ?? "llm",
							description: text(row.description),
							description_key: text(row.description_key),
							context_length: number(row.context_length),
							token_param: text(row.token_param) as CloudModelCatalogRow["token_param"],
							supports_temperature: opinion(row.supports_temperature),
							supports_thinking: opinion(row.supports_thinking),
							recommended: opinion(row.recommended),
							streaming: opinion(row.streaming),
							status: text(row.status) ?? "active",
							priority: number(row.priority),
						}
					: null,
			skipEmpty,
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

		updateLocalModelCatalog: cache<LocalModelCatalogRow>(
			"local_model_catalog",
			"local model catalog",
			(row) =>
				row.id && row.kind
					? {
							id: row.id as string,
							kind: row.kind as string,
							provider_id: text(row.provider_id),
							provider_name: text(row.provider_name),
							base_url: text(row.base_url),
							prompt_template: text(row.prompt_template),
							name: text(row.name),
							description: text(row.description),
							description_key: text(row.description_key),
							file_name: text(row.file_name),
							hf_repo: text(row.hf_repo),
							download_url: text(row.download_url),
							size_bytes: number(row.size_bytes),
							sha256: text(row.sha256),
							quantization: text(row.quantization),
							context_length: number(row.context_length),
							recommended: flag(row.recommended),
							supports_thinking: flag(row.supports_thinking),
							status: text(row.status) ?? "active",
							priority: number(row.priority) ?? 100,
						}
					: null,
			refuseOthers,
		),
		getLocalModelCatalog: read(
			"reading local model catalog",
			"SELECT * FROM local_model_catalog ORDER BY priority, id",
			(row: LocalModelCatalogRow) => ({
				id: row.id,
				kind: row.kind,
				providerId: row.provider_id,
				providerName: row.provider_name,
				baseUrl: row.base_url,
				promptTemplate: row.prompt_template,
				name: row.name,
				description: row.description,
				descriptionKey: row.description_key,
				fileName: row.file_name,
				hfRepo: row.hf_repo,
				downloadUrl: row.download_url,
				sizeBytes: row.size_bytes,
				sha256: row.sha256,
				quantization: row.quantization,
				contextLength: row.context_length,
				recommended: row.recommended === 1,
				supportsThinking: row.supports_thinking === 1,
				status: row.status,
				priority: row.priority,
			}),
		),

		updateModelTierCatalog: cache<ModelTierCatalogRow>(
			"model_tier_catalog",
			"model tier catalog",
			(row) =>
				row.id
					? {
							id: row.id as string,
							stt_kind: (text(row.stt_kind) ?? "whisper") as ModelTierCatalogRow["stt_kind"],
							stt_model_id: text(row.stt_model_id),
							llm_model_id: text(row.llm_model_id),
							name_key: text(row.name_key),
							tagline_key: text(row.tagline_key),
							name: text(row.name),
							tagline: text(row.tagline),
							status: text(row.status) ?? "active",
							priority: number(row.priority) ?? 100,
						}
					: null,
			refuseOthers,
		),
		getModelTierCatalog: read(
			"reading model tier catalog",
			"SELECT * FROM model_tier_catalog ORDER BY priority, id",
			(row: ModelTierCatalogRow) => ({
				id: row.id,
				sttKind: row.stt_kind,
				sttModelId: row.stt_model_id,
				llmModelId: row.llm_model_id,
				nameKey: row.name_key,
				taglineKey: row.tagline_key,
				name: row.name,
				tagline: row.tagline,
				status: row.status,
				priority: row.priority,
			}),
		),

		updateIntegrationCatalog: cache<IntegrationCatalogRow>(
			"integration_catalog",
			"integration catalog",
			(row) =>
				row.slug
					? {
							slug: row.slug as string,
							display_name: text(row.display_name) ?? (row.slug as string),
							auth_kind: text(row.auth_kind) ?? "user-token",
							capabilities: JSON.stringify(row.capabilities ?? []),
							status: text(row.status) ?? "active",
							priority: number(row.priority) ?? 100,
						}
					: null,
			refuseOthers,
		),
		getIntegrationCatalog: read(
			"reading integration catalog",
			"SELECT * FROM integration_catalog ORDER BY priority, slug",
			(row: IntegrationCatalogRow) => ({ ...row, capabilities: parseList(row.capabilities) }),
		),

		/** Of rows with the same key the first one counts here. */
		updateCloudModels: (rows: readonly HostedRow[]): CacheUpdated => {
			const seen = new Set<string>();
			const isFirst = (row: HostedRow) => row && !seen.has(cloudModelId(row)) && seen.add(cloudModelId(row));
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

/** Without a model it stands for every model of the provider. */
const cloudModelId = (row: HostedRow) => [row.provider_id, row.scope_type, row.model_id].join(":");

function parseList(stored: string): string[] {
	try {
		const value: unknown = JSON.parse(stored);
		return Array.isArray(value) ? value : [];
	} catch {
		return []; // edited by hand: the shipped list stands
	}
}
