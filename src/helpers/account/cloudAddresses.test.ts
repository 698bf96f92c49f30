/*
 * Reads three settings from made-up environments, to pin which of two names wins and how an
 * address is trimmed.
 */
import { expect, test } from "vitest";
import { getApiUrl, getFunctionsUrl, getSlackClientId } from "./cloudAddresses.ts";

test.each([
	["nothing set", {}, ["", "", ""]],
	[
		"own names first",
		{ SUPABASE_URL: "https://a//", VITE_SUPABASE_URL: "https://b" },
		["", "https://a/functions/v1", ""],
	],
	[
		"an empty one falls through",
		{
			CORVALEN_API_URL: "",
			VITE_CORVALEN_API_URL: "https://api",
			SLACK_CLIENT_ID: "",
			VITE_SLACK_CLIENT_ID: "1.2",
		},
		["https://api", "", "1.2"],
	],
])("addresses: %s", (_case, env, expected) => {
	expect([getApiUrl(env), getFunctionsUrl(env), getSlackClientId(env)]).toEqual(expected);
});
