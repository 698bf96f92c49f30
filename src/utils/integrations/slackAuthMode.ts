/** A user's token posts under their name, a bot's as an app that has to be a member of the channel. */
export type SlackAuthMode = "user" | "bot";

/** `botToken` holds tokens that were pasted into earlier versions. */
export interface SlackCredentials {
	token?: string;
	botToken?: string;
	authMode?: SlackAuthMode | null;
}

export const USER_TOKEN_PREFIX = "xoxp-";
const BOT_TOKEN_PREFIX = "xoxb-";

export function resolveAuthMode({ authMode, token, botToken }: SlackCredentials): SlackAuthMode | null {
	if (authMode === "user" || authMode === "bot") return authMode;
	const known = String(token ?? botToken);
	if (known.startsWith(USER_TOKEN_PREFIX)) return "user";
	return known.startsWith(BOT_TOKEN_PREFIX) ? "bot" : null;
}

/** Lists the conversations that the token may post in. */
export const conversationsMethod = (authMode: SlackAuthMode | null) =>
	authMode === "user" ? "users.conversations" : "conversations.list";
