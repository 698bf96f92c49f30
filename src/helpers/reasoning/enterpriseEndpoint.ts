import { ipv4Of, isCloudMetadataHost } from "#utils/app/secureEndpoint.ts";

const INSIDE = /(^|\.)(localhost|internal|local)$/;

/** Nobody may turn requests of a company's cloud against the user's own computer or network. */
export function validateEnterpriseEndpoint(endpoint: string | undefined): void {
	if (!endpoint) return;
	const { protocol, hostname } = new URL(endpoint);
	if (protocol !== "https:") throw new Error("Endpoint must use HTTPS.");
	const host = hostname
		.toLowerCase()
		.replace(/^\[|\]$/g, "")
		.replace(/\.$/, "");
	if (isCloudMetadataHost(host) || INSIDE.test(host) || isPrivateAddress(host))
		throw new Error("Private/metadata endpoints are not allowed.");
}

function isPrivateAddress(host: string): boolean {
	const [a = -1, b = -1] = ipv4Of(host) ?? [];
	if ([0, 10, 127].includes(a) || (a === 169 && b === 254) || (a === 192 && b === 168)) return true;
	if (a === 172 && b >= 16 && b <= 31) return true;
	return /^(::1?|fe80:.*|f[cd][0-9a-f]{2}:.*)$/.test(host);
}
