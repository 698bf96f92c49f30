/** The store's own form of a time, UTC to the second: lists sort by this text. */
export const formatStoreTime = (time: Date): string => time.toISOString().slice(0, 19).replace("T", " ");
