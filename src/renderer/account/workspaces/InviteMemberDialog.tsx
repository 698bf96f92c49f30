/*
 * Invites someone by email to a workspace, with a role and, where the workspace has teams, a
 * choice of them. The outer component mounts the form only while it is open; the form loads the
 * teams, gathers the choices in one state object and sends it through WorkspaceDialog. After a
 * successful send the store's teams are refreshed and the caller is told.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Chip } from "#renderer/ui/Chip.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { WorkspaceDialog } from "./WorkspaceDialog.tsx";
import { invitationsApi, type Team, type TeamRole, teamsApi } from "./workspaceApis.ts";
import { useWorkspaceStore } from "./workspaceStore.ts";

const text = "workspaces.invite";
/**
 * Their order is the order of the segments shown.
 */
const roles: readonly TeamRole[] = ["member", "admin"];
/**
 * Shared as the first state of each form, so it must not be changed in place; the handlers below
 * make copies.
 */
const nobody = { email: "", role: "member" as TeamRole, team_ids: [] as string[] };

interface InviteMemberProps {
	open: boolean;
	onOpenChange: (isOpen: boolean) => void;
	workspaceId: string;
	workspaceName: string;
	onInvited?: () => void;
	/**
	 * Lets a caller put other functions in place of the real requests; only the two used here are
	 * needed.
	 */
	apis?: { invitationsApi: Pick<typeof invitationsApi, "send">; teamsApi: Pick<typeof teamsApi, "list"> };
}
/** Begins empty each time. */
export function InviteMemberDialog(props: InviteMemberProps) {
	// Closing unmounts the form, and its state goes with it.
	return props.open && <Invitation {...props} />;
}

function Invitation(props: InviteMemberProps) {
	const { open, onOpenChange, workspaceId, workspaceName, onInvited } = props;
	const { apis = { invitationsApi, teamsApi } } = props;
	const { t } = useTranslation();
	const { toast } = useToast();
	const refreshTeams = useWorkspaceStore((state) => state.refreshTeams);
	const [invited, setInvited] = useState(nobody);
	const [teams, setTeams] = useState<Team[]>([]);
	// The effect depends on this function and not on apis, whose default is a new object on each
	// render. Depending on that object would load the teams again after every render.
	const { list } = apis.teamsApi;
	useEffect(() => {
		// Turned off when the workspace changes or the form closes, so that a late answer can't
		// put the teams of an earlier workspace on show.
		let isCurrent = true;
		const show = (found: Team[]) => isCurrent && setTeams(found);
		list(workspaceId).then(show, () => show([])); // an invitation needs none
		return () => {
			isCurrent = false;
		};
	}, [workspaceId, list]);

	const { email, role, team_ids } = invited;
	const toggle = (id: string) => {
		// The lengths tell whether the id was chosen. With "a" and "b" chosen, toggling "b" leaves
		// one other, fewer than two, so it is taken out; toggling "c" leaves both, so it is added.
		const others = team_ids.filter((other) => other !== id);
		setInvited({ ...invited, team_ids: others.length < team_ids.length ? others : [...team_ids, id] });
	};
	const invite = async () => {
		// Only the sent address is trimmed and put in lower case; the field keeps what was typed.
		// A rejection skips the toast and the refresh, and WorkspaceDialog stays open with the
		// choices intact.
		await apis.invitationsApi.send(workspaceId, { ...invited, email: email.trim().toLowerCase() });
		toast({
			title: t(`${text}.sentTitle`),
			description: t(`${text}.sentDescription`, { email }),
			variant: "success",
		});
		// Not awaited, so the dialog closes without waiting for the refresh.
		void refreshTeams(workspaceId);
		onInvited?.();
	};
	return (
		<WorkspaceDialog
			open={open}
			onOpenChange={onOpenChange}
			title={t(`${text}.title`, { workspace: workspaceName })}
			description={t(`${text}.description`)}
			submit={{
				label: t(`${text}.submit`),
				busyLabel: t(`${text}.submitting`),
				errorTitle: t(`${text}.errorTitle`),
				isDisabled: !email.trim(),
			}}
			onSubmit={invite}
		>
			<Field label={t(`${text}.emailLabel`)}>
				{(control) => (
					<Input
						{...control}
						data-first-focus
						type="email"
						required
						placeholder={t("referral.sendInvites.placeholder")}
						value={email}
						onChange={(event) => setInvited({ ...invited, email: event.target.value })}
					/>
				)}
			</Field>
			<div className="field">
				<span className="font-semibold">{t(`${text}.roleLabel`)}</span>
				<Segmented
					label={t(`${text}.roleLabel`)}
					className="justify-self-start"
					value={role}
					onChange={(chosen) => setInvited({ ...invited, role: chosen })}
					segments={roles.map((value) => ({ value, label: t(`${text}.role.${value}`) }))}
				/>
			</div>
			{teams.length > 0 && (
				<div className="field" role="group" aria-label={t(`${text}.teamsLabel`)}>
					<span className="font-semibold">{t(`${text}.teamsLabel`)}</span>
					<div className="flex flex-wrap gap-2">
						{teams.map(({ id, name }) => (
							<Chip key={id} isPressed={team_ids.includes(id)} onClick={() => toggle(id)}>
								{name}
							</Chip>
						))}
					</div>
				</div>
			)}
		</WorkspaceDialog>
	);
}
