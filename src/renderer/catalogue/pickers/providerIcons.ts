/** Where a provider's logo lies; nothing for one that has none. */
export const getProviderIcon = (_provider: string): string | undefined => undefined;
/** Drawn in one dark colour, which the dark theme inverts. */
export const isMonochromeProvider = (_provider: string): boolean => false;
