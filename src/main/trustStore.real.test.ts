import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import tls from "node:tls";
import { expect, onTestFinished, test, vi } from "vitest";
import { trustSystemCertificates } from "./trustStore.ts";

/** Signs itself, like the root of a company's own certificates. */
function makeCertificate() {
	const folder = mkdtempSync(join(tmpdir(), "trust-"));
	const [keyFile, certificateFile] = [join(folder, "key.pem"), join(folder, "all.crt")];
	const subject = ["-subj", "/CN=localhost", "-addext", "subjectAltName=DNS:localhost"];
	const files = ["-keyout", keyFile, "-out", certificateFile];
	execFileSync("openssl", ["req", "-x509", "-newkey", "rsa:2048", "-nodes", ...subject, ...files], {
		stdio: "ignore",
	});
	return { certificateFile, key: readFileSync(keyFile), cert: readFileSync(certificateFile) };
}

test("connections trust what the system and the user trust, and nothing more", async () => {
	const create = tls.createSecureContext;
	onTestFinished(() => void (tls.createSecureContext = create));
	const [known, own, unknown] = [makeCertificate(), makeCertificate(), makeCertificate()];
	vi.stubEnv("NODE_EXTRA_CA_CERTS", own.certificateFile);
	onTestFinished(() => void vi.unstubAllEnvs());
	const ask = async (certificate: typeof known) => {
		const server = createServer(certificate, (_, response) => void response.end("hello")).listen(
			0,
			"localhost",
		);
		onTestFinished(() => void server.close());
		await new Promise((resolve) => server.once("listening", resolve));
		const response = await fetch(`https://localhost:${(server.address() as AddressInfo).port}/`);
		return response.text();
	};
	await expect(ask(known)).rejects.toThrow("fetch failed");
	trustSystemCertificates(["/nowhere", known.certificateFile]);
	expect([await ask(known), await ask(own)]).toEqual(["hello", "hello"]);
	await expect(ask(unknown)).rejects.toThrow("fetch failed");
});
