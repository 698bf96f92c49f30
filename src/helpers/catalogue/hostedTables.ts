/*
 * Copies tables of the hosted catalogue into the local database, one table for each call. A
 * constant says for each table what to ask for and which method of the store takes the rows;
 * `pull` follows that description, reshapes the rows where needed and hands them over. The store
 * is only touched once rows have arrived, so a failed fetch leaves the earlier copy as it was.
 * Errors thrown on the way come back as an unsuccessful result, like a refusal by the store
 * itself.
 */
import { readHostedTable } from "#helpers/account/readHostedTable.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Result } from "#types/result.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";

type HostedStore = Pick<
	DatabaseManager,
	| "updateLocalModelCatalog"
	| "updateModelTierCatalog"
	| "updateCloudModelCatalog"
	| "updateCloudModels"
	| "updateIntegrationCatalog"
	| "setAppMeta"
>;
type HostedRow = Record<string, unknown>;
interface HostedTable {
	/** As the log names it. */
	label: string;
	columns: string;
	order: string;
	equals?: Record<string, string>;
	differs?: Record<string, string>;
	/**
	 * The store's method that takes the rows. `setAppMeta` is left out of the choice because it
	 * takes a key and a value.
	 */
	store: Exclude<keyof HostedStore, "setAppMeta">;
	/** Where the time of the last success is kept, for whoever looks into a broken catalogue. */
	stamp?: string;
	toStored?: (row: HostedRow) => HostedRow;
}

/** Rows of every status: whoever hides a model has to be heard. */
const HOSTED_TABLES = {
	local_model_catalog: {
		label: "Local model catalog",
		columns:
			"id,kind,provider_id,provider_name,base_url,prompt_template,name,description,description_key,file_name,hf_repo,download_url,size_bytes,sha256,quantization,context_length,recommended,supports_thinking,status,priority",
		order: "priority",
		store: "updateLocalModelCatalog",
		stamp: "local_model_catalog_fetched_at",
	},
	model_tier_catalog: {
		label: "Model tier catalog",
		columns: "id,stt_kind,stt_model_id,llm_model_id,name_key,tagline_key,name,tagline,status,priority",
		order: "priority",
		store: "updateModelTierCatalog",
	},
	provider_models: {
		label: "Cloud model catalog",
		columns: "provider_id,model_id,model_name,model_type,description,context_length,status,priority",
		order: "provider_id",
		store: "updateCloudModelCatalog",
		stamp: "cloud_model_catalog_fetched_at",
	},
	/** Which models a role may use; what a model is stands in the table above. */
	scope_providers: {
		label: "Scope providers",
		columns: "provider_id,model_id,scope_type,priority,status,display_name",
		order: "priority",
		equals: { status: "active" },
		store: "updateCloudModels",
		stamp: "scope_providers_fetched_at",
		// The query names the label `display_name`, the store gets it as `model_name`. Missing ids
		// and names become empty strings, and type and description are fixed, since these rows
		// carry neither.
		toStored: (row) => ({
			provider_id: row.provider_id,
			model_id: row.model_id || "",
			scope_type: row.scope_type,
			model_name: row.display_name || "",
			model_type: "llm",
			description: "",
		}),
	},
	integration_catalog: {
		label: "Integration catalog",
		columns: "slug,display_name,auth_kind,capabilities,status,priority",
		order: "priority",
		differs: { status: "hidden" },
		store: "updateIntegrationCatalog",
		stamp: "integration_catalog_fetched_at",
	},
} as const satisfies Record<string, HostedTable>;

interface PullNeeds {
	databaseManager: HostedStore;
	env: NodeJS.ProcessEnv;
	log: Log;
}
export type Pulled = Result<{ count: number }>;

/** Brings the copy of a hosted table up to date. The last copy stays when that fails. */
export async function pull(
	table: keyof typeof HOSTED_TABLES,
	{ databaseManager, env, log }: PullNeeds,
): Promise<Pulled> {
	// The wider type is needed: the entries differ in their optional fields, and without it those
	// couldn't be read from whichever entry was chosen.
	const { label, columns, order, equals, differs, store, stamp, toStored }: HostedTable =
		HOSTED_TABLES[table];
	try {
		// Spreading undefined adds nothing, so a table without filters passes on neither key.
		const filters = { ...(equals && { equals }), ...(differs && { differs }) };
		const rows = await readHostedTable({ table, columns, order, ...filters }, env);
		// An empty list is truthy and goes on to the store with a count of 0; only a missing
		// answer stops here.
		if (!rows) return { success: false, error: "supabase-not-configured" };
		const stored = databaseManager[store](toStored ? rows.map(toStored) : rows);
		if (!stored.success) return stored;
		// Comes after the store has accepted the rows, so a refused sync leaves the old time
		// standing.
		if (stamp)
			inBackground(log, "Noting the time of a sync", () => databaseManager.setAppMeta(stamp, Date.now()));
		log.info(`${label} synced`, { count: rows.length }, "startup");
		return { success: true, count: rows.length };
	} catch (error) {
		const message = errorMessage(error);
		// Lowers only the first letter: "Cloud model catalog" reads "Failed to fetch cloud model
		// catalog".
		log.error(
			`Failed to fetch ${label.charAt(0).toLowerCase()}${label.slice(1)}`,
			{ error: message },
			"startup",
		);
		return { success: false, error: message };
	}
}
