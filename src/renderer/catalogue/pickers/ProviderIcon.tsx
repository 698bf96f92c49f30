/** A provider's logo, or a drawing that stands for one. */
export function ProviderIcon(_props: { provider: string; className?: string }) {
	return null;
}
