/** The store writes UTC without saying so ("2026-01-31 09:05:07"); rows from the cloud name their zone. */
export const parseStoreTime = (time: string): Date =>
	new Date(/[zZ]$|[+-]\d\d:?\d\d$/.test(time) ? time : `${time}Z`);
