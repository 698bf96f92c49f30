/*
 * Collects what an integration needs and sees the connection through. `connect` first reads the
 * list again to learn whether secrets can be stored, then goes one of two ways: pasted values get
 * their answer from the call itself, while a brokered sign-in is only started and answers later
 * through `onIntegrationsOAuthResult`. Both ways end in `finish`, which closes the dialog or shows
 * a reason. When a brokered dialog goes, `leave` cancels the sign-in and, if an answer was still
 * due, leaves one listener behind in the module.
 */
import { CircleAlert, ExternalLink, User } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { IntegrationListItem } from "#types/integrations.ts";
import { settle } from "#utils/lib/settle.ts";
import { refreshIntegrations } from "./useIntegrations.ts";
import { useServiceText } from "./useServiceText.ts";

/** Texts for what can go wrong in a sign-in; the other codes have the general one. */
const OAUTH_ERROR_KEYS: Record<string, string> = {
	declined: "errors.declined",
	state_mismatch: "errors.state_mismatch",
	expired: "errors.expired",
	decrypt_failed: "errors.decrypt_failed",
	not_a_user_token: "errors.not_a_user_token",
	exchange_failed: "errors.exchange_failed",
	no_user_token: "errors.not_a_user_token",
	bad_state: "errors.state_mismatch",
	no_pending_flow: "errors.expired",
};
/**
 * Full keys, the same for all integrations. Those above are completed with the `i18nRoot` of the
 * item.
 */
const COMMON_ERROR_KEYS: Record<string, string> = {
	OAUTH_NOT_CONFIGURED: "integrations.common.oauthNotConfigured",
	NO_SECURE_STORAGE: "integrations.common.noSecureStorageDescription",
};

/** Ends the wait for somebody who approves in the browser what was given up here. */
let forgetApproval = () => {};

interface IntegrationConnectDialogProps {
	item: IntegrationListItem;
	onClose: () => void;
	onConnected: () => void;
}
/** Connects one integration: in the browser, or with a token that is pasted here. It lives as long as it is open. */
export function IntegrationConnectDialog({ item, onClose, onConnected }: IntegrationConnectDialogProps) {
	const { slug, docsUrl, scopes, credentialFields } = item;
	const { t } = useTranslation();
	const { title, text, find } = useServiceText(item);
	const [values, setValues] = useState<Record<string, string>>({});
	const [isBusy, setIsBusy] = useState(false);
	const [error, setError] = useState<string>();
	const isBrokered = item.authKind === "oauth-broker";
	const { toast } = useToast();
	// True from the start of a brokered sign-in until its answer. Nothing drawn depends on it, so
	// a ref will do.
	const isWaiting = useRef(false);

	const finish = (result: { success: boolean; code?: string; i18nKey?: string }) => {
		setIsBusy(false);
		isWaiting.current = false;
		if (result.success) {
			onConnected();
			onClose();
			return;
		}
		const { code = "", i18nKey } = result;
		// The keys go from the particular to the general. For "bad_state" they are the answer's
		// own `i18nKey`, then `errors.state_mismatch` and `errors.generic` under the item's root,
		// and at last `common.error`.
		const own = OAUTH_ERROR_KEYS[code] ?? "errors.generic";
		const ownKeys = [own, "errors.generic"].map((name) => `${item.i18nRoot}.${name}`);
		setError(find(i18nKey, COMMON_ERROR_KEYS[code], ...ownKeys, "common.error"));
	};
	// As an effect event it sees the latest props and texts, while the effect below needn't
	// subscribe anew on each render.
	const onResult = useEffectEvent(finish);
	const leave = useEffectEvent(() => {
		void settle(bridge.integrationsOAuthCancel(slug)); // whoever approves later connects nothing
		// After a success or a shown failure no answer is due, and no listener stays behind.
		if (!isWaiting.current) return;
		const description = find(`${item.i18nRoot}.errors.declined`);
		forgetApproval = bridge.onIntegrationsOAuthResult((result) => {
			// Answers for other services pass by. The first one for this service ends the
			// listening and is told as declined, whatever it says.
			if (result.slug !== slug) return;
			forgetApproval();
			toast({ title, description, variant: "destructive" });
		});
	});
	useEffect(() => {
		if (!isBrokered) return;
		// A listener left by an earlier dialog would otherwise take the answer to the new sign-in
		// for its own and report it as declined.
		forgetApproval();
		const stop = bridge.onIntegrationsOAuthResult((result) => result.slug === slug && onResult(result));
		return () => {
			stop();
			leave();
		};
	}, [isBrokered, slug]);

	// An empty field isn't malformed, only unfinished, so there is no complaint before something
	// is typed.
	const isMalformed = credentialFields.some(
		({ key, pattern }) => values[key] && pattern && !new RegExp(pattern).test(values[key]),
	);
	// Without credential fields `every` is true, so such an item can be connected at once.
	const isReady = !isMalformed && credentialFields.every(({ key }) => values[key]?.trim());
	const connect = async () => {
		// Enter in a field comes here without the button, so its being disabled isn't enough.
		if (isBusy || !isReady) return;
		setError(undefined);
		setIsBusy(true);
		// Else somebody would approve in the browser for nothing. The user may have opened a keyring since.
		const { secureStorageAvailable } = await refreshIntegrations();
		if (!secureStorageAvailable) return finish({ success: false, code: "NO_SECURE_STORAGE" });
		if (!isBrokered) return finish(await settle(bridge.integrationsConnect(slug, values)));
		// Set before the call, because the answer may come, or the dialog may be closed, while the
		// start is still under way.
		isWaiting.current = true;
		const started = await settle(bridge.integrationsOAuthStart(slug));
		// After a good start the dialog stays busy until the listener hears the answer.
		if (!started.success) finish(started);
	};
	// A wrong format goes before the error of an earlier attempt.
	const problem = isMalformed ? t("integrations.common.invalidFormat") : error;

	return (
		<Dialog
			isOpen
			onClose={onClose}
			title={title}
			description={text(isBrokered ? "connectHelp" : "tokenHelp")}
			footer={
				<>
					<Button onClick={onClose}>{t("integrations.common.cancel")}</Button>
					<Button
						look="primary"
						data-first-focus={isBrokered || undefined}
						isBusy={isBusy}
						disabled={!isReady}
						onClick={() => void connect()}
					>
						{(isBrokered && text(isBusy ? "connecting" : "connect")) || t("integrations.common.connect")}
					</Button>
				</>
			}
		>
			{isBrokered && <Banner icon={User}>{text("consent")}</Banner>}
			{scopes.length > 0 && (
				<div className="scopes">
					<h3>{text("scopesTitle") ?? t("integrations.slack.scopesTitle")}</h3>
					<div className="flex flex-wrap gap-1">
						{scopes.map((scope) => (
							<code key={scope}>{scope}</code>
						))}
					</div>
				</div>
			)}
			{credentialFields.map(({ key, secret, placeholderI18n }) => (
				<Field key={key} label={text("tokenLabel") ?? key}>
					{(control) => (
						<Input
							{...control}
							type={secret ? "password" : "text"}
							autoComplete="off"
							spellCheck={false}
							placeholder={find(placeholderI18n)}
							value={values[key] ?? ""}
							onChange={({ target }) => setValues({ ...values, [key]: target.value })}
							onKeyDown={({ key: pressed }) => pressed === "Enter" && void connect()}
						/>
					)}
				</Field>
			))}
			{docsUrl && (
				<div>
					<LinkButton
						className="inline-flex items-center gap-1"
						onClick={() => void settle(bridge.openExternal(docsUrl))}
					>
						{text("createApp") ?? docsUrl}
						<Icon of={ExternalLink} size="sm" />
					</LinkButton>
				</div>
			)}
			{problem && (
				<p role="alert" className="flex gap-1.5 text-sm text-destructive">
					<Icon of={CircleAlert} size="sm" className="mt-0.5" />
					{problem}
				</p>
			)}
		</Dialog>
	);
}
