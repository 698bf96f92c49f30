import { API_ENDPOINTS } from "#config/providers.ts";

/** Whether the user has named a server; what the setting holds before that is the first provider's address. */
export const hasOwnAddress = (address: string | undefined): boolean => {
	const named = address?.trim() ?? "";
	return named !== "" && named !== API_ENDPOINTS.OPENAI_BASE;
};
