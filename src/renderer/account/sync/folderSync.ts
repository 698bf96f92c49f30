/*
 * Carries folders between the local store and the cloud, and translates folder ids for the notes.
 * Folders that have a cloud id are updated one by one, new ones are created in a single batch, and
 * both end in markSent, which catches up with a rename made meanwhile. The two maps are built from
 * what the store knows at that moment, so folders have to be synced before the notes that lie in
 * them.
 */
import type { WorkspaceItem } from "#types/store.ts";
import { isAsSent, pull, type SyncNeeds, tryEach } from "./syncSteps.ts";

const newFolder = (folder: WorkspaceItem) => ({
	name: folder.name,
	client_folder_id: folder.client_folder_id,
	is_default: folder.is_default === 1,
	sort_order: folder.sort_order,
});
const changedFolder = ({ name, sort_order }: WorkspaceItem) => ({ name, sort_order });

/** With the name that it was given on its way. */
async function markSent(
	{ bridge, cloud }: Pick<SyncNeeds, "bridge" | "cloud">,
	sent: WorkspaceItem,
	cloudId: string,
): Promise<void> {
	const now = (await bridge.getFolders()).find(({ id }) => id === sent.id);
	// Only name and sort order are compared, as these are what an update sends. A folder created
	// as "Work" and renamed to "Name 1" during the request is updated to "Name 1" before it is
	// marked; marking alone would leave the old name in the cloud. A folder that is no longer
	// found counts as not renamed.
	const isRenamed = now && !isAsSent(changedFolder(sent), changedFolder(now));
	if (isRenamed) await cloud.foldersApi.update(cloudId, changedFolder(now));
	await bridge.markFolderSynced?.(sent.id, cloudId);
}

export const folderSync = ({ bridge, cloud, cloud: { foldersApi }, storage }: SyncNeeds) => ({
	pushPendingFolders: async (): Promise<void> => {
		const pending = (await bridge.getPendingFolders?.()) ?? [];
		await tryEach(pending, "Folder migration sync failed:", async (folder) => {
			if (!folder.cloud_id) return;
			await foldersApi.update(folder.cloud_id, changedFolder(folder));
			await markSent({ bridge, cloud }, folder, folder.cloud_id);
		});
		const added = pending.filter(({ cloud_id }) => !cloud_id);
		// The whole batch is handed over as one item, since it is one request and fails as one.
		// With no new folders the list is empty and no request is made.
		await tryEach(added.length > 0 ? [added] : [], "Folder batch create failed:", async (folders) => {
			const { created } = await foldersApi.batchCreate(folders.map(newFolder));
			for (const { client_folder_id, id } of created) {
				// Matched by client id, so the order of the answer doesn't matter, and an entry
				// that belongs to none of the sent folders is passed over.
				const local = folders.find((folder) => folder.client_folder_id === client_folder_id);
				if (local) await markSent({ bridge, cloud }, local, id);
			}
		});
	},
	pushFolderDeletes: async (): Promise<void> =>
		tryEach(await bridge.getPendingFolderDeletes?.(), "Folder delete sync failed:", async (folder) => {
			if (!folder.cloud_id) return;
			// The local row goes only after the cloud has agreed, otherwise its cloud id would be
			// lost with the deletion still to do.
			await foldersApi.delete(folder.cloud_id);
			await bridge.hardDeleteFolder?.(folder.id);
		}),
	pullFolders: (): Promise<void> =>
		pull(
			{
				kind: "folders",
				failure: "Folder pull failed:",
				list: async ({ since }) => (await foldersApi.list(since)).folders,
				find: (folder) => bridge.getFolderByClientId?.(folder.client_folder_id ?? ""),
				store: (folder) => bridge.upsertFolderFromCloud?.(folder),
				remove: (id) => bridge.hardDeleteFolder?.(id),
			},
			storage,
		),
	pushFolder: async (id: number): Promise<void> => {
		const folder = (await bridge.getFolders()).find((other) => other.id === id);
		if (!folder) return;
		if (folder.cloud_id) await foldersApi.update(folder.cloud_id, changedFolder(folder));
		else await markSent({ bridge, cloud }, folder, (await foldersApi.create(newFolder(folder))).id);
	},
});

/** Which folder here is which in the cloud. */
export async function buildLocalToCloudFolderMap({
	bridge,
}: Pick<SyncNeeds, "bridge">): Promise<Map<number, string>> {
	const folders = (await bridge.getFolderIdMap?.()) ?? [];
	// Folders without a cloud id are left out, so a note in one of them is sent with no folder.
	return new Map(folders.flatMap(({ id, cloud_id }) => (cloud_id ? [[id, cloud_id] as const] : [])));
}

/** The other way round, with the place of notes whose folder isn't here. */
export async function buildCloudToLocalFolderMap({
	bridge,
}: Pick<SyncNeeds, "bridge">): Promise<{ folders: Map<string, number>; defaultFolderId: number | null }> {
	const all = (await bridge.getFolderIdMap?.()) ?? [];
	const folders = new Map(all.flatMap(({ id, cloud_id }) => (cloud_id ? [[cloud_id, id] as const] : [])));
	// Both the flag and the name must fit. Without such a folder the result is null, and notes
	// that need it are stored without a folder.
	const usual = all.find(({ is_default, name }) => is_default && name === "Personal");
	return { folders, defaultFolderId: usual?.id ?? null };
}
