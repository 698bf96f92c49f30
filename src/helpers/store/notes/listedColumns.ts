import { contentTables } from "#helpers/store/schema/contentTables.ts";

/** Of `notes n`, without the transcripts: reading fifty of an hour each takes longer than all the rest of a list. */
export const LISTED_COLUMNS = Object.keys(contentTables.notes!.columns)
	.filter((column) => column !== "transcript")
	.map((column) => `n.${column}`)
	// Its length is known without reading it; an empty list remains of one that was moved away.
	.concat("ifnull(octet_length(n.transcript) > 2, 0) AS has_transcript")
	.concat("EXISTS (SELECT 1 FROM note_brews b WHERE b.note_id = n.id) AS has_brews")
	.join(", ");
