/*
 * Describes the cloud's workspaces, teams and invitations, and offers the requests for them as
 * three groups of functions. Each function builds an address, with ids encoded by path, and passes
 * it to one of four helpers made by asking, which call the cloud and unwrap the data field of the
 * answer. The cloud functions come in as a parameter, so a set of requests can be made over others
 * than the default.
 */
import * as cloudApi from "#renderer/account/cloudApi.ts";

/** Records as the account's cloud names them. They have nothing to do with the folders on this computer. */

export type TeamRole = "admin" | "member";
/**
 * Only a workspace can have an owner; team roles and invitations are limited to the other two.
 */
export type WorkspaceRole = "owner" | TeamRole;
export interface Workspace {
	id: string;
	name: string;
	slug: string;
	created_by_user_id: string;
	created_at: string;
	updated_at: string;
	/** Of the user who asks. */
	role: WorkspaceRole;
}
/**
 * The role is a parameter because the same record serves workspaces, where owner is possible, and
 * teams, where it isn't.
 */
interface Member<Role> {
	user_id: string;
	role: Role;
	joined_at: string;
	email: string;
	name: string | null;
	image: string | null;
}
export type WorkspaceMember = Member<WorkspaceRole>;
export interface Team {
	id: string;
	workspace_id: string;
	name: string;
	slug: string;
	description: string | null;
	created_at: string;
	updated_at: string;
	member_count?: number;
}
/**
 * What the list of a workspace's invitations and the preview by token have in common.
 */
interface Invited {
	id: string;
	email: string;
	workspace_role: TeamRole;
	team_ids: string[];
	expires_at: string;
}
interface WorkspaceInvitation extends Invited {
	invited_by_user_id: string;
	created_at: string;
	accepted_at: string | null;
	revoked_at: string | null;
}
interface InvitationPreview extends Invited {
	workspace_id: string;
	workspace_name: string;
	workspace_slug: string;
	inviter_name: string | null;
	inviter_email: string | null;
}

/** Whatever an id holds stays one part of the path. */
const path = (parts: TemplateStringsArray, ...ids: string[]): string =>
	String.raw({ raw: parts }, ...ids.map(encodeURIComponent));

export function createWorkspaceApis(cloud: cloudApi.Cloud = cloudApi) {
	// Takes a cloud function and gives back one that returns the data field alone. An answer of
	// null gives undefined, which suits the calls that name no type and so resolve to void. The
	// type is a claim by the caller: nothing checks the answer against it.
	const asking =
		(ask: cloudApi.Cloud["cloudGet"]) =>
		async <Data = void>(address: string, body?: object): Promise<Data> =>
			(await ask<{ data: Data } | null>(address, body))?.data as Data;
	const get = asking(cloud.cloudGet);
	const post = asking(cloud.cloudPost);
	const update = asking(cloud.cloudUpdate);
	const remove = asking(cloud.cloudDelete);

	return {
		workspacesApi: {
			list: () => get<Workspace[]>("/api/workspaces"),
			create: (name: string) => post<Workspace>("/api/workspaces", { name }),
			// An id of "a/b" gives /api/workspaces/a%2Fb, so its slash doesn't begin another part
			// of the address.
			get: (id: string) => get<Workspace>(path`/api/workspaces/${id}`),
			// The type lets only the name and the slug be changed, either of them alone or both.
			update: (id: string, fields: Partial<Pick<Workspace, "name" | "slug">>) =>
				update<Workspace>(path`/api/workspaces/${id}`, fields),
			remove: (id: string) => remove(path`/api/workspaces/${id}`),
			listMembers: (id: string) => get<WorkspaceMember[]>(path`/api/workspaces/${id}/members`),
			updateMemberRole: (id: string, userId: string, role: WorkspaceRole) =>
				update(path`/api/workspaces/${id}/members/${userId}`, { role }),
			removeMember: (id: string, userId: string) => remove(path`/api/workspaces/${id}/members/${userId}`),
		},
		teamsApi: {
			list: (workspaceId: string) => get<Team[]>(path`/api/workspaces/${workspaceId}/teams`),
			create: (workspaceId: string, fields: Pick<Team, "name"> & Partial<Team>) =>
				post<Team>(path`/api/workspaces/${workspaceId}/teams`, fields),
			// From here on a team is addressed by its own id, without that of its workspace; only
			// listing and creating need the workspace.
			update: (id: string, fields: Partial<Team>) => update<Team>(path`/api/teams/${id}`, fields),
			remove: (id: string) => remove(path`/api/teams/${id}`),
			listMembers: (id: string) => get<Member<TeamRole>[]>(path`/api/teams/${id}/members`),
			// Without a role given, the person joins as a plain member.
			addMember: (id: string, user_id: string, role: TeamRole = "member") =>
				post(path`/api/teams/${id}/members`, { user_id, role }),
			removeMember: (id: string, userId: string) => remove(path`/api/teams/${id}/members/${userId}`),
		},
		invitationsApi: {
			list: (workspaceId: string) =>
				get<WorkspaceInvitation[]>(path`/api/workspaces/${workspaceId}/invitations`),
			// The answer is typed unknown, so a caller can't read fields from it without checking
			// them first.
			send: (workspaceId: string, invitation: { email: string; role: TeamRole; team_ids: string[] }) =>
				post<unknown>(path`/api/workspaces/${workspaceId}/invitations`, invitation),
			revoke: (workspaceId: string, id: string) =>
				remove(path`/api/workspaces/${workspaceId}/invitations/${id}`),
			// Posts to the address that revoke deletes, without a body.
			resend: (workspaceId: string, id: string) =>
				post(path`/api/workspaces/${workspaceId}/invitations/${id}`),
			// Looked up by the invitation's token alone, so the caller needs to know neither the
			// workspace nor the invitation's id.
			preview: (token: string) => get<InvitationPreview>(path`/api/invitations/${token}`),
			accept: (token: string) => post<unknown>(path`/api/invitations/${token}/accept`),
		},
	};
}
export type WorkspaceApis = ReturnType<typeof createWorkspaceApis>;
/**
 * The default set, made once on import. Its functions use no this and may be taken off their
 * objects, as InviteMemberDialog does with list.
 */
export const { workspacesApi, teamsApi, invitationsApi } = createWorkspaceApis();
