import { existsSync, readFileSync } from "node:fs";
import tls, { type SecureContext, type SecureContextOptions } from "node:tls";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Each family of systems collects the certificates that it trusts in one of these. */
const BUNDLES = [
	"/etc/ssl/certs/ca-certificates.crt",
	"/etc/pki/tls/certs/ca-bundle.crt",
	"/etc/ssl/ca-bundle.pem",
	"/etc/ssl/cert.pem",
];
const OWN_SETTINGS = ["cert", "key", "pfx", "ciphers", "minVersion", "maxVersion", "secureProtocol"] as const;

/**
 * In many companies a proxy signs all connections with a certificate that only the system knows. Node has a list of its
 * own, so what the system trusts beyond it is added to every connection that doesn't bring its own list.
 */
export function trustSystemCertificates(bundles: readonly string[] = BUNDLES): void {
	try {
		const readFirst = (paths: readonly string[]) => {
			const found = paths.find((path) => existsSync(path));
			return found ? readFileSync(found, "utf8") : "";
		};
		// What the user adds for Node would not count for connections that bring a list.
		const own = readFirst([process.env.NODE_EXTRA_CA_CERTS ?? ""]);
		const added = unknownCertificates(`${readFirst(bundles)}\n${own}`);
		if (added.length === 0) return;
		const ca = [...tls.rootCertificates, ...added];
		const create = tls.createSecureContext;
		let shared: SecureContext | undefined; // reading the list takes as long as a connection
		tls.createSecureContext = (options: SecureContextOptions = {}) => {
			if (options.ca) return create(options);
			if (OWN_SETTINGS.some((name) => options[name] !== undefined)) return create({ ...options, ca });
			return (shared ??= create({ ca }));
		};
	} catch (error) {
		debugLogger.warn("System CA merge failed; using existing CA list", errorMessage(error));
	}
}

function unknownCertificates(bundle: string): string[] {
	const compact = (certificate: string) => certificate.replaceAll(/\s/g, "");
	const known = new Set(tls.rootCertificates.map(compact));
	const all = bundle.match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? [];
	return all.filter((certificate) => !known.has(compact(certificate)));
}
