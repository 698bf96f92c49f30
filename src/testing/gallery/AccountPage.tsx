/*
 * Shows one account dialog, chosen by name and open from the start, with the invitation dialog for
 * any name other than "referrals" and "create".
 */
import { useState } from "react";
import { ReferralModal } from "#renderer/account/referrals/ReferralModal.tsx";
import { CreateWorkspaceDialog } from "#renderer/account/workspaces/CreateWorkspaceDialog.tsx";
import { InviteMemberDialog } from "#renderer/account/workspaces/InviteMemberDialog.tsx";

const team = { workspace_id: "w", slug: "", description: null, created_at: "", updated_at: "" };
/**
 * Answers from memory for the invitation dialog, so it lists two teams without a server; each name
 * doubles as the id.
 */
const apis = {
	invitationsApi: { send: async () => ({}) },
	teamsApi: { list: async () => ["Design", "Sales"].map((name) => ({ ...team, id: name, name })) },
};

/** Dialogs of the account that no screen leads to: `npm run look account`. */
export function AccountPage({ dialog }: { dialog: string }) {
	const [open, onOpenChange] = useState(true);
	const frame = { open, onOpenChange };
	if (dialog === "referrals") return <ReferralModal {...frame} />;
	if (dialog === "create") return <CreateWorkspaceDialog {...frame} />;
	return <InviteMemberDialog {...frame} workspaceId="w" workspaceName="Kitchen refit" apis={apis} />;
}
