/*
 * Gives SecretFile a fixed file name and reads the claims afresh from the token at each question.
 */
import { join } from "node:path";
import { isTokenLive, readTokenClaims } from "#utils/account/authTokenLiveness.ts";
import type { Log } from "#utils/lib/log.ts";
import type { SecretCrypto } from "./secretCrypto.ts";
import { SecretFile } from "./secretFile.ts";

/** The access token of the signed-in account, handed over by the windows at each change. */
export class TokenStore extends SecretFile {
	constructor(
		dataPath: string,
		secrets: Pick<SecretCrypto, "isAvailable" | "encrypt" | "decrypt">,
		log?: Pick<Log, "error">,
	) {
		super(join(dataPath, "auth-token.bin"), secrets, log);
	}

	getUserId(tokenOverride?: string | null): string | null {
		const { sub, userId, id } = readTokenClaims(tokenOverride || this.get()) ?? {};
		// The first claim that isn't empty decides: a numeric sub gives null even when userId is a
		// text.
		const found = sub || userId || id;
		return typeof found === "string" ? found : null;
	}

	isSignedIn(): boolean {
		return isTokenLive(this.get());
	}
}
