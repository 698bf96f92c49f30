/** What may be offered: the same providers without their retired models. One may have none left. */
export const selectableProviders = <Provider extends { models: { hidden?: boolean }[] }>(
	providers: readonly Provider[],
): Provider[] =>
	providers.map((provider) => ({ ...provider, models: provider.models.filter(({ hidden }) => !hidden) }));
