import {
	type AssistantContent,
	jsonSchema,
	type ModelMessage,
	type ProviderMetadata,
	streamText,
	type ToolSet,
	TypeValidationError,
} from "ai";
import { type AgentModelConfig, createAgentModel } from "#renderer/reasoning/agentModel.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import type { HarnessMessage, ToolDescription } from "#utils/chat/harnessBudget.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { OUTPUT_RESERVE_TOKENS, refusalOfCut } from "#utils/reasoning/contextBudget.ts";
import { extractStatus } from "#utils/reasoning/modelErrorGuidance.ts";
import { isCutBy } from "#utils/reasoning/providerWire.ts";
import type { AgentStepFunction } from "./agentLoop.ts";
import { toModelMessages } from "./modelMessages.ts";
import { untilAborted } from "./untilAborted.ts";

Object.assign(globalThis, { AI_SDK_LOG_WARNINGS: false });

type ReasoningPart = Extract<Exclude<AssistantContent, string>[number], { type: "reasoning" }>;

/** What a stream has reported as its failure, as an error. */
function normalizeModelError(value: unknown): Error {
	if (TypeValidationError.isInstance(value)) {
		// A server's own form: its message holds all that was sent
		const { error } = recordOf(value.value);
		return new Error(textOf(error) || textOf(recordOf(error).message) || "Model request failed");
	}
	if (value instanceof Error) return value;
	return new Error(textOf(recordOf(value).message) || textOf(value) || "Model request failed");
}

/** Without a way to run them: calls come back to us. */
const toToolSet = (tools: readonly ToolDescription[], provider: string): ToolSet =>
	Object.fromEntries(
		tools.map(({ name, description, parameters }) => [
			name,
			{
				description,
				inputSchema: jsonSchema(parameters),
				...(provider === "openai" && { strict: false }), // else it may fill in what nobody has asked for
			},
		]),
	);

/** The main process calls its failures the same, too: nobody mends them at a provider or in the network. */
const namingEngine = (step: AgentStepFunction): AgentStepFunction =>
	async function* local(request) {
		try {
			yield* step(request);
		} catch (error) {
			const message = errorMessage(error);
			const status = extractStatus(error instanceof Error ? error : {});
			const what = status ? `returned status ${status}` : "request failed";
			throw Object.assign(new Error(`llama-server ${what}: ${message}`), { code: errorCode(error) });
		}
	};

/** Asks the user's own choice of model. */
export function createLanguageModelStep(config: AgentModelConfig): AgentStepFunction {
	/** At once: a local model loads while notes are searched. */
	let first: ReturnType<typeof createAgentModel> | undefined = createAgentModel(config);
	first.catch(() => {}); // the first step reports it
	/** By call. Some models refuse to go on unless their signature comes back with the call. */
	const signed = new Map<string, ProviderMetadata>();
	/** By call: what Claude has thought before it comes back unchanged, too. */
	const thoughts = new Map<string, ReasoningPart[]>();

	const withSignatures = (messages: readonly HarnessMessage[]): ModelMessage[] =>
		toModelMessages(messages).map((message) => {
			if (message.role !== "assistant" || typeof message.content === "string") return message as ModelMessage;
			const before: ReasoningPart[] = [];
			const content = message.content.map((part) => {
				if (part.type !== "tool-call") return part;
				before.push(...(thoughts.get(part.toolCallId) ?? []));
				const providerOptions = signed.get(part.toolCallId);
				return providerOptions ? { ...part, providerOptions } : part;
			});
			return { ...message, content: [...before, ...content] };
		});

	const step: AgentStepFunction = async function* ({ system, messages, tools, signal, maxOutputTokens }) {
		// Later ones may come hours after it, when somebody has agreed to a change: a local engine has another key by then.
		const prepared = await untilAborted(first ?? createAgentModel(config), signal);
		first = undefined;
		if (!prepared) return;
		const { answerTokens, ...handle } = prepared;
		const hasRoom = maxOutputTokens >= OUTPUT_RESERVE_TOKENS;
		const { fullStream } = streamText({
			...handle,
			system,
			messages: withSignatures(messages),
			...(tools && { tools: toToolSet(tools, config.provider) }),
			maxOutputTokens: hasRoom ? answerTokens : maxOutputTokens,
			maxRetries: 0,
			abortSignal: signal,
			includeRawChunks: true,
			onError() {}, // the stream reports it too
		});
		const thought: ReasoningPart[] = [];
		let said = "";
		for await (const part of fullStream) {
			if (part.type === "raw") {
				// What the kits leave out: OpenAI's words of a refusal, and what goes wrong in the middle of Gemini's answer
				const { type, delta, error } = recordOf(part.rawValue);
				if (type === "response.refusal.delta") yield { type: "text", text: textOf(delta) };
				if (config.provider === "gemini" && error) throw normalizeModelError(error);
			}
			if (part.type === "reasoning-start" && config.provider === "anthropic")
				thought.push({ type: "reasoning", text: "", providerOptions: part.providerMetadata });
			const last = thought.at(-1);
			if (part.type === "reasoning-delta" && last) {
				last.text += part.text;
				last.providerOptions = part.providerMetadata ?? last.providerOptions;
			}
			if (part.type === "text-delta") {
				said += part.text;
				yield { type: "text", text: part.text };
			}
			if (part.type === "error") throw normalizeModelError(part.error);
			if (part.type === "finish") {
				const { finishReason, rawFinishReason: reason } = part;
				// The kits know few of the reasons to break an answer off
				const isCut = finishReason === "other" && isCutBy(reason, said, isOwnServer(config.provider));
				if (isCut || finishReason === "error")
					throw new Error(`The model broke off its answer (${reason ?? "no reason given"})`);
			}
			if (part.type === "finish" && isOwnServer(config.provider)) {
				const sent = JSON.stringify([system, messages, tools]);
				const refusal = refusalOfCut(sent, part.totalUsage.inputTokens ?? 0);
				if (refusal) throw new Error(refusal);
			}
			// Clients also say so of an answer whose end never came.
			const hasEnded = part.type === "finish" && (part.finishReason !== "other" || part.rawFinishReason);
			if (hasEnded) yield { type: "finish", reason: part.finishReason };
			if (part.type !== "tool-call") continue;
			const { toolCallId: id, toolName: name, input, providerMetadata } = part;
			const hasSignature = Object.values(providerMetadata ?? {}).some((of) => of && "thoughtSignature" in of);
			if (providerMetadata && hasSignature) signed.set(id, providerMetadata);
			thoughts.set(id, thought.splice(0));
			yield { type: "tool_call", id, name, args: input };
		}
	};
	return config.route === "local" ? namingEngine(step) : step;
}
