interface CatalogModel {
	id: string;
	name?: string;
	description?: string;
	descriptionKey?: string;
}
interface CatalogProvider {
	id: string;
	name?: string;
	models?: readonly CatalogModel[];
}
export interface CatalogProviderOption {
	id: string;
	name: string;
}
export interface CatalogModelOption extends CatalogProviderOption {
	description: string;
	/** Of the text in the user's language. */
	descriptionKey?: string;
}

/** Brand names aren't translated. */
export const catalogProviderName = ({ id, name }: CatalogProvider): string =>
	name?.trim() || id.charAt(0).toUpperCase() + id.slice(1);

/** What a picker offers, in the catalogue's order: a provider whose models are all retired has nothing to choose. */
export const listCatalogProviders = (providers: readonly CatalogProvider[]): CatalogProviderOption[] =>
	providers
		.filter(({ models }) => models?.length)
		.map((provider) => ({ id: provider.id, name: catalogProviderName(provider) }));

export const listCatalogModels = (
	providers: readonly CatalogProvider[],
	providerId: string,
): CatalogModelOption[] => {
	const models = providers.find(({ id }) => id === providerId)?.models ?? [];
	return models.map(({ id, name, description = "", descriptionKey }) => ({
		id,
		name: name?.trim() || id,
		description,
		...(descriptionKey && { descriptionKey }),
	}));
};
