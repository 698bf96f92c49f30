/*
 * Keeps passwords in a map and turns text into bytes that can be told apart from the plain text.
 * The lock concerns the three methods for passwords; encrypting and decrypting work regardless of
 * both switches.
 */
import type { ShellKeychain } from "#types/shell.ts";

/** A keychain for tests. `isLocked` makes it refuse; `canEncrypt` says whether the system has string encryption. */
export class MemoryKeychain implements ShellKeychain {
	readonly entries = new Map<string, string>();
	isLocked = false;
	hasStringEncryption = true;

	get(service: string, account: string): string | null {
		this._refuseWhenLocked();
		return this.entries.get(`${service}/${account}`) ?? null;
	}
	set(service: string, account: string, password: string): void {
		this._refuseWhenLocked();
		this.entries.set(`${service}/${account}`, password);
	}
	remove(service: string, account: string): void {
		this._refuseWhenLocked();
		this.entries.delete(`${service}/${account}`);
	}
	canEncrypt(): boolean {
		return this.hasStringEncryption;
	}
	encryptText(text: string): Uint8Array {
		// A leading 0 marks the result: "ab" becomes 0, 98, 97.
		return Buffer.concat([Buffer.from([0]), Buffer.from(text).reverse()]);
	}
	decryptText(bytes: Uint8Array): string {
		if (bytes[0] !== 0) throw new Error("not encrypted here");
		// Buffer.from copies first, as reverse works in place and would change the caller's bytes.
		return Buffer.from(bytes.subarray(1)).reverse().toString("utf8");
	}
	private _refuseWhenLocked(): void {
		if (this.isLocked) throw new Error("The keychain is locked");
	}
}
