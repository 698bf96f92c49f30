/*
 * Puts the settings for a model provider together: an optional switch, the provider with its key
 * or address, its models, and a drawer for the rest. Choices, key, address and alias belong to the
 * caller; each edit goes out through a handler and comes back as a prop. ModelProviderPanel works
 * out whether the provider is a custom one and hands that with all props to ProviderPart and
 * ModelPart. The first asks for what the provider needs, the second lists models or says through
 * hintsOf what is lacking.
 */
import { Laptop } from "lucide-react";
import { type ReactNode, useId } from "react";
import { useTranslation } from "react-i18next";
import { ApiKeyInput } from "#renderer/catalogue/pickers/ApiKeyInput.tsx";
import { Button } from "#renderer/ui/Button.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { Fold } from "#renderer/ui/Fold.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { ToggleRow } from "#renderer/ui/Rows.tsx";
import type { DownloadProgress } from "#utils/catalogue/downloadProgress.ts";
import type { ModelRole } from "#utils/catalogue/grading/qualityTier.ts";
import { DownloadProgressBanner } from "./DownloadProgressBanner.tsx";
import { ModelCardList } from "./ModelCardList.tsx";
import { ProviderTabs } from "./ProviderTabs.tsx";

export interface ModelProviderOption {
	id: string;
	name: string;
	requiresKey: boolean;
	/** An endpoint that the user names. */
	isCustom: boolean;
}
/**
 * ModelPart renames id, name and size for the cards and passes the other fields on as they are.
 * With a size, the card leaves the description out.
 */
export interface PanelModelOption {
	id: string;
	name: string;
	description: string;
	size?: string;
	isDownloaded?: boolean;
	isDownloading?: boolean;
	recommended?: boolean;
	/** Why its download failed. */
	error?: string;
}
export interface ModelProviderPanelProps {
	role?: ModelRole;
	/** False hides all but the switch, unless `isOpen` says that something is still to be done there. */
	enabled?: boolean;
	/**
	 * Follows `enabled` when it isn't given.
	 */
	isOpen?: boolean;
	onEnabledChange?: (isEnabled: boolean) => void;
	enableLabel?: string;
	enableDescription?: string;
	providerOptions: readonly ModelProviderOption[];
	providerId: string;
	onProviderChange: (providerId: string) => void;
	/**
	 * Has no effect on the key field of a custom provider, which isn't drawn here.
	 */
	showApiKey: boolean;
	apiKey: string;
	apiKeyLabel: string;
	onApiKeyChange: (key: string) => unknown;
	/** Can only be read where no tab stands for a server of the user's own. */
	customEndpointUrl?: string;
	/** Leads to where it is changed then. */
	onServerSetup?: () => void;
	onCustomEndpointUrlChange?: (url: string) => void;
	onFetchCustomModels?: () => void;
	isFetchingCustomModels?: boolean;
	modelId: string;
	/** False while that model still lacks its key. */
	isInForce?: boolean;
	/** What else keeps it from that, and can't be given here. */
	alsoMissing?: string;
	modelOptions: readonly PanelModelOption[];
	onModelSelect: (modelId: string) => void;
	showCustomModelAlias: boolean;
	customModelAlias: string;
	onCustomModelAliasChange: (alias: string) => void;
	/**
	 * Lists models only if onDownload and onDelete are given too.
	 */
	isLocalMode?: boolean;
	/**
	 * The id of the model in the banner; its name is looked up among the options, and the id
	 * itself is shown if it isn't there.
	 */
	downloadingModel?: string | null;
	downloadProgress?: DownloadProgress;
	isCancelling?: boolean;
	onDownload?: (modelId: string) => void;
	onDelete?: (modelId: string) => void;
	onCancelDownload?: (modelId: string) => void;
	/** What the "Advanced" drawer holds. */
	advancedContent?: ReactNode;
}
/**
 * Prefix of the translation keys: with ".provider" it gives
 * "settingsPage.modelSelection.provider".
 */
const text = "settingsPage.modelSelection";
const KEY_EXAMPLE = "sk-…";
const ADDRESS_EXAMPLE = "https://api.example.com/v1";
/**
 * Used when a model is downloading but no progress was passed. Its total of 0 makes ModelPart show
 * the banner as installing, with a spinner instead of 0%.
 */
const nothingYet: DownloadProgress = { percentage: 0, downloadedBytes: 0, totalBytes: 0 };

/** The choice of a provider with what it needs, and of one of its models. */
export function ModelProviderPanel(props: ModelProviderPanelProps) {
	// The defaults build on each other: with neither value given the panel is open, with enabled
	// false it is closed, and with enabled false and isOpen true the switch is off while the parts
	// below stay visible.
	const {
		enabled = true,
		isOpen = enabled,
		onEnabledChange,
		enableLabel,
		enableDescription,
		advancedContent,
	} = props;
	const { t } = useTranslation();
	// Both must hold for the same entry. While the providers are still loading the list is empty,
	// so this is false.
	const isCustom = props.providerOptions.some(({ id, isCustom: own }) => id === props.providerId && own);
	return (
		<div className="grid min-w-0 gap-3">
			{onEnabledChange && enableLabel && (
				<div className="panel">
					<ToggleRow
						label={enableLabel}
						description={enableDescription}
						checked={props.enabled ?? false}
						onChange={onEnabledChange}
					/>
				</div>
			)}
			{isOpen && (
				<>
					<ProviderPart {...props} isCustom={isCustom} />
					<ModelPart {...props} isCustom={isCustom} />
					{advancedContent && (
						<Fold className="panel" title={t(`${text}.advanced`)} titleClass="px-4 py-3 font-semibold">
							<div className="px-4 pb-4">{advancedContent}</div>
						</Fold>
					)}
				</>
			)}
		</div>
	);
}

type PartProps = ModelProviderPanelProps & { isCustom: boolean };

/**
 * The heading names the group for screen readers. useId keeps the two groups of a panel from
 * sharing an id.
 */
function Part({ title, children }: { title: string; children: ReactNode }) {
	const id = useId();
	return (
		<div role="group" aria-labelledby={id} className="panel grid min-w-0 gap-2.5 px-4 pt-3 pb-4">
			<h3 id={id} className="font-semibold">
				{title}
			</h3>
			{children}
		</div>
	);
}

/**
 * Shows a key field, a fixed address with a way to its setup, or an editable address, depending on
 * the provider. The key field is keyed by the provider, so switching remounts it and nothing it
 * holds is carried over to the next one.
 */
function ProviderPart(props: PartProps) {
	// The default of "" keeps the address input controlled from the start. It also hides the fixed
	// address and the fetch button until there is an address.
	const { isCustom, customEndpointUrl: address = "", onFetchCustomModels, isFetchingCustomModels } = props;
	const { t } = useTranslation();
	return (
		<Part title={t(`${text}.provider`)}>
			{props.providerOptions.length === 0 ? (
				<p role="status" className="flex items-center gap-2 text-sm text-muted">
					<Spinner />
					{t(`${text}.loadingProviders`)}
				</p>
			) : (
				<ProviderTabs
					providers={props.providerOptions.map(({ id, name, ...one }) => {
						// Two ids get a translated name; for others the lookup gives undefined and
						// the provider's own name stands.
						const said = { local: t("common.local"), custom: t("modelWizard.providers.custom") }[id];
						return { ...one, id, name: said ?? name };
					})}
					selectedId={props.providerId}
					onSelect={props.onProviderChange}
					renderIcon={(id) => id === "local" && <Icon of={Laptop} size="sm" />}
					scrollable
				/>
			)}
			{props.showApiKey && !isCustom && (
				<div className="grid gap-1.5">
					<b className="text-sm font-semibold">{props.apiKeyLabel}</b>
					<ApiKeyInput
						key={props.providerId}
						apiKey={props.apiKey}
						setApiKey={props.onApiKeyChange}
						label=""
						ariaLabel={props.apiKeyLabel}
						placeholder={KEY_EXAMPLE}
					/>
				</div>
			)}
			{!isCustom && address && (
				<div className="flex items-center justify-between gap-3">
					<p className="text-sm text-muted wrap-anywhere">
						{t(`${text}.endpointUrl`)}: <span className="font-mono text-foreground">{address}</span>
					</p>
					<Button size="sm" onClick={props.onServerSetup}>
						{t("modelErrors.openSetup")}
					</Button>
				</div>
			)}
			{isCustom && (
				<Field label={t(`${text}.endpointUrl`)}>
					{(control) => (
						<Input
							{...control}
							type="url"
							spellCheck={false}
							className="font-mono"
							placeholder={ADDRESS_EXAMPLE}
							value={address}
							onChange={({ target }) => props.onCustomEndpointUrlChange?.(target.value)}
						/>
					)}
				</Field>
			)}
			{isCustom && onFetchCustomModels && address && (
				<Button
					size="sm"
					className="justify-self-start"
					isBusy={isFetchingCustomModels}
					onClick={onFetchCustomModels}
				>
					{t(`${text}.fetchModels`)}
				</Button>
			)}
		</Part>
	);
}

/**
 * The card list is keyed by the provider, so a search typed for one provider is gone when another
 * is chosen. The handlers for downloads are passed only for a local list, because the cards take
 * onDownload as the sign of a local model.
 */
function ModelPart(props: PartProps) {
	const {
		modelId,
		modelOptions,
		isLocalMode = false,
		downloadingModel,
		downloadProgress = nothingYet,
	} = props;
	const { onDownload, onDelete, customModelAlias, onModelSelect } = props;
	const { t } = useTranslation();
	const hints = hintsOf(props);
	// Drawn even when it is empty, since ModelCardList then says so itself.
	const isLocalList = isLocalMode && onDownload && onDelete;
	// An empty list is left out here, and hintsOf explains the gap instead. Otherwise the same
	// thing would be said twice.
	const isServiceList = !isLocalMode && modelOptions.length > 0;
	return (
		<Part title={t(`${text}.activeModel`)}>
			{downloadingModel && (
				<DownloadProgressBanner
					modelName={modelOptions.find(({ id }) => id === downloadingModel)?.name ?? downloadingModel}
					progress={downloadProgress}
					isInstalling={downloadProgress.totalBytes === 0}
				/>
			)}
			{props.showCustomModelAlias && (
				<form
					className="flex items-end gap-2"
					onSubmit={(event) => {
						// Keeps the browser from submitting the form itself, which would reload
						// the page.
						event.preventDefault();
						// Typing only changes the alias; the model is chosen on submit, by the
						// button or by Enter.
						onModelSelect(customModelAlias);
					}}
				>
					<Field label={t(`${text}.customModelAlias`)} className="grow">
						{(control) => (
							<Input
								{...control}
								spellCheck={false}
								className="font-mono"
								placeholder="e.g. gpt-4-custom-finetune"
								value={customModelAlias}
								onChange={({ target }) => props.onCustomModelAliasChange(target.value)}
							/>
						)}
					</Field>
					<Button type="submit">{t("common.save")}</Button>
				</form>
			)}
			{hints.map((hint) => (
				<p key={hint} className="text-sm text-muted">
					{t(`${text}.${hint}`)}
				</p>
			))}
			{props.alsoMissing && (
				<p role="status" className="text-sm text-warning">
					{props.alsoMissing}
				</p>
			)}
			{(isLocalList || isServiceList) && (
				<ModelCardList
					key={props.providerId}
					role={props.role}
					isInForce={props.isInForce}
					models={modelOptions.map(({ id, name, size, ...model }) => ({
						...model,
						value: id,
						label: name,
						sizeLabel: size,
					}))}
					selectedModel={modelId}
					onModelSelect={onModelSelect}
					searchable
					{...(isLocalList && {
						onDownload,
						onDelete,
						onCancelDownload: props.onCancelDownload,
						isCancelling: props.isCancelling,
					})}
				/>
			)}
		</Part>
	);
}

/** What is still to be done, or why there is nothing to choose. */
function hintsOf(props: PartProps) {
	// The hints are also the React keys of their paragraphs, so no branch may return the same one
	// twice.
	const { isCustom, isLocalMode, modelOptions, customEndpointUrl, modelId, showApiKey, apiKey } = props;
	if (isCustom) {
		// With models listed nothing more is said, even if none is chosen or the key is empty.
		if (modelOptions.length > 0) return [];
		// The address comes first, as the fetch button appears only once there is one.
		return [customEndpointUrl ? "clickFetchModels" : "noEndpointEntered"] as const;
	}
	// The card list speaks for itself in this case.
	if (isLocalMode) return [];
	// With an address, ProviderPart already shows it beside the button that leads to its setup.
	if (modelOptions.length === 0) return customEndpointUrl ? [] : (["noModelsForProvider"] as const);
	// Both can apply: without a model and with an empty key field, the result is "selectModelHint"
	// followed by "enterApiKey".
	return [
		...(modelId ? [] : (["selectModelHint"] as const)),
		...(showApiKey && !apiKey ? (["enterApiKey"] as const) : []),
	];
}
