import type { PushTarget } from "#types/integrations.ts";

/** Of Slack's four kinds of conversation only channels have a name that people know. */
export interface SlackConversation {
	id?: unknown;
	name?: unknown;
	user?: unknown;
	is_im?: unknown;
	is_mpim?: unknown;
	is_private?: unknown;
	is_user_deleted?: unknown;
}
export interface SlackMember {
	name?: unknown;
	deleted?: unknown;
	profile?: { display_name?: unknown; real_name?: unknown };
}
/** All that `shapeTargets` knows how to name. */
export const CONVERSATION_TYPES = "public_channel,private_channel,im,mpim";
const KIND_ORDER: Record<PushTarget["kind"], number> = { channel: 0, "group-dm": 1, dm: 2 };

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
const isDirectMessage = ({ is_im, name, user }: SlackConversation): boolean =>
	is_im === true || (!name && Boolean(user));
const isOfSomebody = (conversation: SlackConversation): boolean =>
	isDirectMessage(conversation) && conversation.is_user_deleted !== true;

/** Whose names the list needs. */
export const conversationUserIds = (conversations: readonly SlackConversation[]): string[] => [
	...new Set(conversations.filter(isOfSomebody).flatMap(({ user }) => textOf(user) || [])),
];

/**
 * What people are called. They choose that themselves, some as others are called: of equal names each is followed by its
 * handle, which nobody shares.
 */
export function nameMembers(members: ReadonlyMap<string, SlackMember>): Map<string, string> {
	const called = [...members].flatMap(([id, member]) => {
		const name = memberDisplayName(member);
		return name ? [{ id, name, key: name.toLowerCase(), handle: textOf(member.name) }] : [];
	});
	const count = new Map<string, number>();
	for (const { key } of called) count.set(key, (count.get(key) ?? 0) + 1);
	return new Map(
		called.map(({ id, name, key, handle }) => [id, count.get(key) === 1 ? name : `${name} (${handle})`]),
	);
}

export function memberDisplayName(member: SlackMember | null | undefined): string | null {
	if (!member || member.deleted === true) return null;
	const names = [member.profile?.display_name, member.profile?.real_name, member.name];
	return names.map((name) => textOf(name).trim()).find(Boolean) ?? null;
}

/** "mpdm-ana--bo-1" is a conversation of @ana and @bo. */
export function groupDmLabel(name: unknown): string {
	const handles = /^mpdm-(.+?)-\d+$/.exec(textOf(name))?.[1]?.split("--").filter(Boolean) ?? [];
	return handles.map((handle) => `@${handle}`).join(", ") || textOf(name);
}

/** Null: nobody would recognise it. */
function shapeTarget(
	conversation: SlackConversation,
	userNames: ReadonlyMap<string, string>,
): PushTarget | null {
	const id = textOf(conversation.id);
	const named = (name: string, kind: PushTarget["kind"], isPrivate: boolean) =>
		id && name ? { id, name, kind, isPrivate } : null;
	if (isDirectMessage(conversation)) {
		const name = isOfSomebody(conversation) && userNames.get(textOf(conversation.user))?.trim();
		return named(name ? `@${name}` : "", "dm", true);
	}
	if (conversation.is_mpim === true) return named(groupDmLabel(conversation.name), "group-dm", true);
	const name = textOf(conversation.name);
	return named(name && `#${name}`, "channel", conversation.is_private === true);
}

/** Channels first, then groups, then people, each by name. */
export function shapeTargets(
	conversations: readonly SlackConversation[],
	userNames: ReadonlyMap<string, string>,
): { targets: PushTarget[]; unnamedDms: number } {
	const targets = new Map<string, PushTarget>(); // pages may overlap
	let unnamedDms = 0;
	for (const conversation of conversations) {
		const target = shapeTarget(conversation, userNames);
		if (!target) unnamedDms += isOfSomebody(conversation) ? 1 : 0;
		else if (!targets.has(target.id)) targets.set(target.id, target);
	}
	const { compare } = new Intl.Collator();
	const byKindAndName = (one: PushTarget, other: PushTarget) =>
		KIND_ORDER[one.kind] - KIND_ORDER[other.kind] || compare(one.name, other.name);
	return { targets: [...targets.values()].sort(byKindAndName), unnamedDms };
}
