import { isCloudMetadataHost, isInSharedNetwork, isPrivateHost } from "#utils/app/secureEndpoint.ts";

/** Nobody may turn requests of a company's cloud against the user's own computer or network. */
export function validateEnterpriseEndpoint(endpoint: string | undefined): void {
	if (!endpoint) return;
	const { protocol, hostname } = new URL(endpoint);
	if (protocol !== "https:") throw new Error("Endpoint must use HTTPS.");
	const isInside = isPrivateHost(hostname) && !isInSharedNetwork(hostname); // where a company's cloud may lie
	if (isInside || isCloudMetadataHost(hostname) || /(^|\.)internal\.?$/.test(hostname))
		throw new Error("Private/metadata endpoints are not allowed.");
}
