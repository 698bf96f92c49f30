/**
 * What Slack's consent page asks for: posting, and the names of conversations and people. Without one of the reading
 * scopes Slack just lists fewer conversations. None lets anybody open a new one.
 */
export const USER_SCOPES = [
	"chat:write",
	"channels:read",
	"groups:read",
	"im:read",
	"mpim:read",
	"users:read",
] as const;
