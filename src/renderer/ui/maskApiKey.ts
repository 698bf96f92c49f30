/** Enough to recognise one's own key by. Of a short one nothing is shown. */
export const maskApiKey = (key: string): string =>
	key.length <= 8 ? "••••••••" : `${key.slice(0, 3)}...${key.slice(-4)}`;
