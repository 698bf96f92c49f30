import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import type { SelectableCloudCatalog } from "#utils/catalogue/catalogueRecords.ts";
import {
	findCloudModelById,
	mergeCloudModelCatalog,
	selectableCloudCatalog,
} from "#utils/catalogue/merge/cloudModelCatalogMerge.ts";
import type { Log } from "#utils/lib/log.ts";
import { catalogueMemo } from "./catalogueMemo.ts";

/** The models of all services, as the last known rows of the hosted catalogue correct those that are built in. */
export class CloudModelCatalog {
	private revision = 1;
	private readonly merged;

	constructor(store: Pick<DatabaseManager, "getCloudModelCatalog">, log: Log) {
		this.merged = catalogueMemo({
			name: "Cloud model catalog",
			log,
			readRows: () => store.getCloudModelCatalog(),
			merge: (rows) => mergeCloudModelCatalog(builtInCatalogue, rows),
		});
	}

	/** The stored rows have changed. Answers the new revision. */
	invalidate(): number {
		this.merged.drop();
		return ++this.revision;
	}
	/** What windows offer. */
	getSelectableCloudCatalog(): SelectableCloudCatalog {
		return selectableCloudCatalog(this.merged.get());
	}
	findCloudModelById(modelId: string): ReturnType<typeof findCloudModelById> {
		return findCloudModelById(this.merged.get(), modelId);
	}
}
