/*
 * Shows the step in which a provider is picked and then set up: the chips on top, and below them
 * the fields that suit the choice. An own server gets ServerFields; a provider gets its key field
 * and either a model list or a free text line. Nothing is kept here: the draft comes from the
 * parent, and edits go back through onChange as functions of the latest draft.
 */
import { ExternalLink } from "lucide-react";
import { useTranslation } from "react-i18next";
import { findProvider } from "#config/providers.ts";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { ProviderKeyField } from "#renderer/catalogue/pickers/ProviderKeyField.tsx";
import { ProviderModels } from "#renderer/catalogue/pickers/ProviderModels.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { MODEL_ROLES } from "#utils/catalogue/engineRole.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { modelOf } from "#utils/onboarding/engineForm.ts";
import { isInForce } from "./drafts.ts";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";
import { modelsOf, ProviderChips, providerDisplayName } from "./ProviderChips.tsx";
import { ServerFields } from "./ServerFields.tsx";

type FieldsProps = Pick<EngineFormProps, "role" | "draft" | "onChange">;

/** A provider, or a server of the user's own. */
export function ProviderForm({ role, draft, onChange, ...footer }: EngineFormProps) {
	const { t } = useTranslation();
	const { provider } = draft;
	const isServer = isOwnServer(provider);
	// Both components take the same three props, so the markup below needs no second case.
	const Fields = isServer ? ServerFields : ProviderFields;
	// The own server is asked about first, because its provider id is not empty either and would
	// get the cloud title. Without a provider the title names the role's choice.
	const title = () => {
		if (isServer) return t("modelWizard.custom.title");
		if (provider) return t("modelWizard.cloud.title", { provider: providerDisplayName(provider) });
		return t(`modelWizard.provider.${MODEL_ROLES[role]}Title`);
	};
	// The key makes React mount the fields anew for another provider, so local state such as a
	// field's focus flag doesn't pass from one to the next. While the provider is "", there are
	// chips and no fields.
	return (
		<WizardFrame
			name="provider"
			title={title()}
			description={t(isServer ? "modelWizard.custom.description" : "modelWizard.cloud.description")}
			{...footer}
		>
			<ProviderChips role={role} draft={draft} onChange={onChange} />
			{provider && <Fields key={provider} role={role} draft={draft} onChange={onChange} />}
		</WizardFrame>
	);
}

function ProviderFields({ role, draft, onChange }: FieldsProps) {
	const { t } = useTranslation();
	const { provider } = draft;
	const docs = findProvider(provider)?.pages?.docs;
	const models = modelsOf(role, provider);
	// Replaces the model of this provider and leaves the others: { groq: "a", openai: "b" } with
	// "c" chosen for openai becomes { groq: "a", openai: "c" }.
	const choose = (model: string) =>
		onChange((latest) => ({ ...latest, models: { ...latest.models, [provider]: model } }));
	// An empty catalogue list leads to the text line, so a model can still be named by hand.
	return (
		<>
			{docs && (
				<button
					type="button"
					className="btn h-auto justify-start py-2 text-start"
					onClick={createExternalLinkHandler(docs)}
				>
					<Icon of={ExternalLink} />
					<span className="grid min-w-0">
						{t("modelWizard.cloud.openDocs")}
						<span className="truncate text-xs font-normal text-muted">{docs}</span>
					</span>
				</button>
			)}
			<ProviderKeyField provider={provider} />
			{models.length > 0 ? (
				<ProviderModels
					role={MODEL_ROLES[role]}
					provider={provider}
					models={models}
					selectedModel={modelOf(draft)}
					isInForce={isInForce(role, draft)}
					onModelSelect={choose}
				/>
			) : (
				<Field label={t("common.model")}>
					{(control) => (
						<Input
							{...control}
							value={modelOf(draft)}
							placeholder={t("modelWizard.cloud.modelPlaceholder")}
							onChange={({ target }) => choose(target.value)}
						/>
					)}
				</Field>
			)}
		</>
	);
}
