/*
 * Names the calls by which windows have text worked on by a language model, and those that
 * install, start and look after the local llama server and its Vulkan binary. The rows hold only a
 * kind and a channel at run time; their function types ride along through `as` and vanish when
 * compiled. From this table `MembersOf` derives promise-returning functions for the windows, and
 * `HandlersOf` a handler that the main process owes for each request. The one event reports the
 * progress of the Vulkan download.
 */
import { as, domain, event, OF_THIS_MOMENT, request } from "#bridge/define.ts";
import type { LlamaVulkanDownloadProgress } from "#types/downloads.ts";
import type { LlamaServerStatus, LlamaVulkanStatus, VulkanGpuResult } from "#types/engines.ts";
import type { EnterpriseReasoningConfig, ReasoningConfig } from "#types/reasoning.ts";
import type { Outcome, Result } from "#types/result.ts";

/**
 * What the three reasoning calls have in common; only the config differs.
 * `processEnterpriseReasoning` borrows the parameters alone and spells out its own answer, because
 * its failure can carry `retryable`. A parameter added here therefore reaches all three.
 */
type Reason<C> = (
	text: string,
	modelId: string,
	agentName: string | null,
	config: C,
) => Result<{ text: string }>;

/**
 * Keys are what windows and handlers use, channels are what travels, and the two needn't match:
 * `getLocalModelContextWindow` goes over "local-model-context-window". Progress has a `lifeMs` of
 * 0, so it isn't kept for a page that doesn't listen yet.
 */
export const reasoning = domain({
	processLocalReasoning: request("process-local-reasoning", as<Reason<ReasoningConfig>>()),
	/** By the `questionId` that it came with. */
	cancelReasoning: request("cancel-reasoning", as<(questionId: string) => void>()),
	checkLocalReasoningAvailable: request("check-local-reasoning-available", as<() => boolean>()),
	processAnthropicReasoning: request("process-anthropic-reasoning", as<Reason<ReasoningConfig>>()),
	processEnterpriseReasoning: request(
		"process-enterprise-reasoning",
		as<
			(
				...args: Parameters<Reason<EnterpriseReasoningConfig>>
			) => { success: true; text: string } | { success: false; error: string; retryable?: boolean }
		>(),
	),

	llamaCppCheck: request(
		"llama-cpp-check",
		as<() => { isInstalled: boolean; version?: string | null; error?: string }>(),
	),
	llamaCppInstall: request("llama-cpp-install", as<() => Outcome & { message?: string }>()),
	llamaCppUninstall: request("llama-cpp-uninstall", as<() => Outcome & { message?: string }>()),
	llamaServerStart: request(
		"llama-server-start",
		as<(modelId: string) => Result<{ port: number; key: string }>>(),
	),
	/** What the server is started with on this machine; null for a model that isn't local. */
	getLocalModelContextWindow: request(
		"local-model-context-window",
		as<
			(
				modelId: string,
			) =>
				| { success: true; contextTokens: number | null }
				| { success: false; error: string; contextTokens: null }
		>(),
	),
	llamaServerStop: request("llama-server-stop", as<() => Result>()),
	llamaServerStatus: request(
		"llama-server-status",
		as<() => LlamaServerStatus | { available: false; running: false; error: string }>(),
	),
	llamaGpuReset: request("llama-gpu-reset", as<() => Result>()),

	detectVulkanGpu: request("detect-vulkan-gpu", as<() => VulkanGpuResult>()),
	getLlamaVulkanStatus: request("get-llama-vulkan-status", as<() => LlamaVulkanStatus>()),
	downloadLlamaVulkanBinary: request(
		"download-llama-vulkan-binary",
		as<() => Outcome & { cancelled?: boolean }>(),
	),
	cancelLlamaVulkanDownload: request("cancel-llama-vulkan-download", as<() => { success: boolean }>()),
	deleteLlamaVulkanBinary: request(
		"delete-llama-vulkan-binary",
		as<() => Result<{ deletedCount: number }>>(),
	),
	onLlamaVulkanDownloadProgress: event(
		"llama-vulkan-download-progress",
		as<LlamaVulkanDownloadProgress>(),
		OF_THIS_MOMENT,
	),
});
