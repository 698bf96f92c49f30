import anthropic from "./logos/anthropic.svg";
import azure from "./logos/azure.svg";
import bedrock from "./logos/bedrock.svg";
import gemini from "./logos/gemini.svg";
import gemma from "./logos/gemma.svg";
import groq from "./logos/groq.svg";
import llama from "./logos/llama.svg";
import mistral from "./logos/mistral.svg";
import nvidia from "./logos/nvidia.svg";
import openai from "./logos/openai.svg";
import qwen from "./logos/qwen.svg";
import vertex from "./logos/vertex.svg";

const PROVIDER_ICONS: Readonly<Record<string, string>> = {
	openai,
	whisper: openai,
	anthropic,
	gemini,
	llama,
	mistral,
	qwen,
	groq,
	nvidia,
	"openai-oss": openai,
	gemma,
	bedrock,
	azure,
	vertex,
};
const MONOCHROME_PROVIDERS = ["openai", "whisper", "anthropic", "openai-oss"];

/** The address of a provider's logo; nothing for one that has none. */
export const getProviderIcon = (provider: string): string | undefined =>
	Object.hasOwn(PROVIDER_ICONS, provider) ? PROVIDER_ICONS[provider] : undefined;
/** Drawn in one dark colour, which the dark theme inverts. */
export const isMonochromeProvider = (provider: string): boolean => MONOCHROME_PROVIDERS.includes(provider);
