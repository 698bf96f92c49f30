/** Where the machines of the large clouds hand out their keys to whoever asks from inside. */
const CLOUD_METADATA_HOSTS: readonly string[] = ["169.254.169.254", "metadata.google.internal", "metadata"];

const plain = (hostname: string) => hostname.toLowerCase().replace(/^\[|\]$|\.$/g, "");

export function isCloudMetadataHost(hostname: string | null | undefined): boolean {
	if (typeof hostname !== "string") return false;
	const host = plain(hostname);
	return CLOUD_METADATA_HOSTS.includes(ipv4Of(host)?.join(".") ?? host);
}

/** The four numbers of an IPv4 address; null for names such as "10.example.org". */
function ipv4Of(host: string): number[] | null {
	const mapped = /^::ffff:([0-9a-f]{1,4}):([0-9a-f]{1,4})$/.exec(host); // an IPv4 address as IPv6 writes it
	if (mapped) {
		const [high, low] = mapped.slice(1).map((group) => Number.parseInt(group, 16)) as [number, number];
		return [high >> 8, high & 255, low >> 8, low & 255];
	}
	return /^\d{1,3}(\.\d{1,3}){3}$/.test(host) ? host.split(".").map(Number) : null;
}

/** Whole providers and companies have a network of such addresses, beyond one's own. */
export function isInSharedNetwork(hostname: string): boolean {
	const [a, b = -1] = ipv4Of(plain(hostname)) ?? [];
	return a === 100 && b >= 64 && b <= 127;
}

/** On this machine or in its own network, as far as the text of the address tells. */
export function isPrivateHost(hostname: string): boolean {
	const host = plain(hostname);
	// Nobody can own such a name on the internet.
	if (/^[^.:]+$|(^|\.)(local|localhost|lan|internal|home\.arpa)$/.test(host)) return true;
	if (isInSharedNetwork(host)) return true;
	const [a = -1, b = -1] = ipv4Of(host) ?? [];
	if (a === 0 || a === 10 || a === 127) return true;
	if (a === 172 && b >= 16 && b <= 31) return true;
	if ((a === 192 && b === 168) || (a === 169 && b === 254)) return true;
	if (!host.includes(":")) return false;
	const firstGroup = Number.parseInt(host, 16);
	return /^::1?$/.test(host) || (firstGroup & 0xffc0) === 0xfe80 || (firstGroup & 0xfe00) === 0xfc00;
}

/** Whether whoever has the same address in another network would get what is meant for this server. */
export function isUnprovenServer(url: string): boolean {
	if (!URL.canParse(url)) return false;
	const { protocol, hostname } = new URL(url);
	return protocol === "http:" && isPrivateHost(hostname) && !isOnThisComputer(url);
}

/** Each computer finds another server under such an address, or none. */
const isOnThisComputer = (url: string): boolean =>
	URL.canParse(url) && /^(?:localhost|127\..*|0\.0\.0\.0|\[::1\])$/.test(new URL(url).hostname);

/** Whether words and keys may travel there: encrypted anywhere, in the clear only within one's own network. */
export function isSecureEndpoint(url: string): boolean {
	if (!URL.canParse(url)) return false;
	const { protocol, hostname } = new URL(url);
	if (isCloudMetadataHost(hostname)) return false;
	return protocol === "https:" || isPrivateHost(hostname);
}
