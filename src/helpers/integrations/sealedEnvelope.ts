import { createCipheriv, createDecipheriv, createECDH, hkdfSync, randomBytes } from "node:crypto";

/**
 * A secret that only this installation can read, carried through the user's browser. The broker seals it to a key that
 * was made for one sign-in. Both sides agree on every byte of this: changing anything here breaks the sign-in.
 */
const CURVE = "prime256v1";
const HKDF_INFO = "corvalen-slack-oauth-v1";
const NONCE_LEN = 16;
const IV_LEN = 12;
const TAG_LEN = 16;
const KEY_LEN = 32;
const PUBLIC_KEY_LEN = 65;

export interface Handshake {
	privateKey: Buffer;
	publicKey: Buffer;
	nonce: Buffer;
	/** Nonce and public key, as they travel. */
	state: string;
}
/** Texts in base64url. */
export interface SealedEnvelope {
	/** The sender's public key. */
	epk: string;
	iv: string;
	/** Ciphertext and tag. */
	ct: string;
}

export function createHandshake(): Handshake {
	const keys = createECDH(CURVE);
	const publicKey = keys.generateKeys();
	const nonce = randomBytes(NONCE_LEN);
	return { privateKey: keys.getPrivateKey(), publicKey, nonce, state: encodeState(nonce, publicKey) };
}

export function encodeState(nonce: Buffer, publicKey: Buffer): string {
	if (nonce.length !== NONCE_LEN) throw new Error("nonce must be 16 bytes");
	return b64u(Buffer.concat([nonce, checkPublicKey(publicKey, "publicKey")]));
}

export function decodeState(state: string): { nonce: Buffer; publicKey: Buffer } {
	const bytes = unb64u(state);
	if (bytes.length !== NONCE_LEN + PUBLIC_KEY_LEN) throw new Error("state has the wrong length");
	const publicKey = checkPublicKey(bytes.subarray(NONCE_LEN), "state public key");
	return { nonce: bytes.subarray(0, NONCE_LEN), publicKey };
}

/** `nonce` is the one issued here, never one that came back. */
export function openEnvelope({
	privateKey,
	nonce,
	...sealed
}: SealedEnvelope & Pick<Handshake, "privateKey" | "nonce">): string {
	const keys = createECDH(CURVE);
	keys.setPrivateKey(privateKey);
	const shared = keys.computeSecret(checkPublicKey(unb64u(sealed.epk), "epk"));
	const iv = unb64u(sealed.iv);
	if (iv.length !== IV_LEN) throw new Error("iv must be 12 bytes");
	const ct = unb64u(sealed.ct);
	if (ct.length <= TAG_LEN) throw new Error("ciphertext is too short to carry a tag");
	const decipher = createDecipheriv("aes-256-gcm", deriveKey(shared, nonce), iv, { authTagLength: TAG_LEN });
	decipher.setAuthTag(ct.subarray(-TAG_LEN));
	return Buffer.concat([decipher.update(ct.subarray(0, -TAG_LEN)), decipher.final()]).toString("utf8");
}

/** The broker's half. */
export function sealEnvelope({
	recipientPublicKey,
	nonce,
	plaintext,
}: {
	recipientPublicKey: Buffer;
	nonce: Buffer;
	plaintext: string;
}): SealedEnvelope {
	checkPublicKey(recipientPublicKey, "recipientPublicKey");
	const keys = createECDH(CURVE);
	const epk = keys.generateKeys();
	const key = deriveKey(keys.computeSecret(recipientPublicKey), nonce);
	const iv = randomBytes(IV_LEN);
	const cipher = createCipheriv("aes-256-gcm", key, iv);
	const text = Buffer.concat([cipher.update(plaintext, "utf8"), cipher.final()]);
	return { epk: b64u(epk), iv: b64u(iv), ct: b64u(Buffer.concat([text, cipher.getAuthTag()])) };
}

const deriveKey = (shared: Buffer, nonce: Buffer): Buffer =>
	Buffer.from(hkdfSync("sha256", shared, nonce, HKDF_INFO, KEY_LEN));

function checkPublicKey(key: Buffer, label: string): Buffer {
	if (key.length === PUBLIC_KEY_LEN && key[0] === 4) return key;
	throw new Error(`${label} is not an uncompressed P-256 point`);
}

const b64u = (bytes: Buffer): string => bytes.toString("base64url");
/** Node's own decoder passes over whatever it doesn't know. */
function unb64u(text: string): Buffer {
	if (typeof text !== "string" || !text) throw new Error("expected base64url string");
	const bytes = Buffer.from(text, "base64url");
	if (b64u(bytes) !== text) throw new Error("malformed base64url");
	return bytes;
}
