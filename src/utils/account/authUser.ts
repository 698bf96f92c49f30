/** Who is signed in, as windows show them. */
export interface AuthUser {
	id: string;
	email?: string;
	name?: string;
	/** The address of a picture. */
	image?: string;
}

const textOf = (value: unknown): string | undefined =>
	typeof value === "string" && value.trim() ? value : undefined;

/** The service keeps name and picture among what the provider of the sign-in has said. */
export function readAuthUser(session: unknown): AuthUser | null {
	const { user } = (session ?? {}) as { user?: Record<string, unknown> | null };
	const id = textOf(user?.id);
	if (!user || !id) return null;
	const said = (user.user_metadata ?? {}) as Record<string, unknown>;
	return {
		id,
		email: textOf(user.email),
		name: textOf(said.full_name) ?? textOf(said.name),
		image: textOf(said.avatar_url) ?? textOf(said.picture),
	};
}

export const isSameUser = (a: AuthUser | null, b: AuthUser | null): boolean =>
	a?.id === b?.id && a?.email === b?.email && a?.name === b?.name && a?.image === b?.image;
