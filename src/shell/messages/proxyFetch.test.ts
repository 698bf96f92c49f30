import { expect, test } from "vitest";
import { proxyFetch } from "./proxyFetch.ts";

test("a key that can't be sent isn't quoted in the error", async () => {
	const headers = { Authorization: "Bearer sk-first\nsk-second" };
	await expect(proxyFetch("https://api.example.org", { headers })).rejects.toThrow(/^A header (?!.*sk-)/);
});
