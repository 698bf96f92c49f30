/*
 * Edits the address, the optional key and the model of a server of the user's own. Everything
 * typed goes straight into the parent's draft; the one local state is whether the address is being
 * typed. Leaving the address field ends the typing, which lets a refusal show, and starts a search
 * for a key that was kept for that address.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { ApiKeyInput } from "#renderer/catalogue/pickers/ApiKeyInput.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { isUnprovenServer } from "#utils/app/secureEndpoint.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import { USUAL_SPEECH_MODEL } from "#utils/catalogue/repairSpeechChoice.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { modelOf, refuseServer, withAddress, withStoredServer } from "#utils/onboarding/engineForm.ts";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";

const EXAMPLE = "http://localhost:8080/v1";
const MODEL_EXAMPLES = { speech: USUAL_SPEECH_MODEL, text: "gpt-4o-mini" };
/**
 * Translation keys by the reason that refuseServer gives. A reason without an entry here shows no
 * message.
 */
const REFUSALS = {
	noAddress: "reasoning.custom.endpointWithProtocol",
	insecureAddress: "modelErrors.address.insecure",
	loginInAddress: "modelErrors.address.login",
	providerAddress: "modelErrors.address.ofProvider",
} as const;

/** A server that speaks OpenAI's language, at an address of the user's. */
export function ServerFields({
	role,
	draft,
	onChange,
}: Pick<EngineFormProps, "role" | "draft" | "onChange">) {
	const { t } = useTranslation();
	const { provider, server, storedServer } = draft;
	// Holds the error back while the address has focus, since half an address such as "http:/"
	// would be refused at once.
	const [isTyping, setIsTyping] = useState(false);
	/** Of a server that was left before. */
	const findKey = async () => {
		const { address } = server;
		// The draft already holds what is stored for this server, so the bridge isn't asked.
		if (isSameServer(address, storedServer.address)) return;
		// The user may type on while this waits. The address that was asked about is therefore
		// passed on with its key, and the change is made to the latest draft, not to the one of
		// this render.
		const key = await bridge.getServerKey(role, address);
		onChange((latest) => withStoredServer(latest, { address, key }));
	};
	// A blank address, also one of spaces, counts as not filled in yet and is no error.
	const refusal = !isTyping && server.address.trim() ? refuseServer(server.address) : null;
	const reason = refusal && refusal in REFUSALS ? REFUSALS[refusal as keyof typeof REFUSALS] : null;
	return (
		<>
			<Field
				label={t("modelWizard.custom.endpoint")}
				error={reason && t(reason)}
				// The line stays: a message that comes or goes would move what is being pressed below
				hint={isUnprovenServer(server.address) ? t("modelErrors.address.unencrypted") : "\u00a0"}
			>
				{(control) => (
					<Input
						{...control}
						type="url"
						spellCheck={false}
						placeholder={EXAMPLE}
						value={server.address}
						onFocus={() => setIsTyping(true)}
						onBlur={() => {
							setIsTyping(false);
							// Runs without holding up the blur; inBackground gets the logger and a
							// name for the task along with it.
							inBackground(logger, "Looking for a server's key", findKey);
						}}
						onChange={({ target }) => onChange((latest) => withAddress(latest, target.value))}
					/>
				)}
			</Field>
			<ApiKeyInput
				label={t("modelWizard.custom.apiKeyOptional")}
				apiKey={server.key}
				setApiKey={(key) => onChange((latest) => ({ ...latest, server: { ...latest.server, key } }))}
			/>
			<Field label={t("common.model")}>
				{(control) => (
					<Input
						{...control}
						spellCheck={false}
						placeholder={MODEL_EXAMPLES[role]}
						value={modelOf(draft)}
						onChange={({ target: { value } }) =>
							onChange((latest) => ({ ...latest, models: { ...latest.models, [provider]: value } }))
						}
					/>
				)}
			</Field>
		</>
	);
}
