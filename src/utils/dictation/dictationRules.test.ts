import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { isBuiltInMicrophone } from "./builtInMicrophone.ts";
import { detectAgentName } from "./detectAgentName.ts";
import { isValidApiKey } from "./isValidApiKey.ts";
import {
	describeMicrophoneError,
	getRecordingErrorDescription,
	getRecordingErrorTitle,
	pasteError,
	type RecordingError,
} from "./recordingErrors.ts";
import { getSpeakerDictationSupport } from "./speakerDictationSupport.ts";

test.each([
	["MacBook Pro Microphone", true],
	["BUILT-IN MIC", true],
	["Integrated Webcam Audio", true],
	["Microphone Array (High Definition Audio)", true],
	["Microphone (USB Audio Device)", false],
	["iPhone Microphone", false],
	["Line In", false],
	["", false],
])("a microphone named %j is built in: %s", (label, isBuiltIn) => {
	expect(isBuiltInMicrophone(label)).toBe(isBuiltIn);
});

const { t } = createTranslator({ returnEmptyString: true });
const findText = (key: string, values = {}) => t(key as "common.close", values);
const noSpeech = [t("dictation.noSpeech.title"), t("dictation.noSpeech.description")];
test.each<[string, RecordingError, string[]]>([
	["silence", { code: "NO_SPEECH_DETECTED", title: "x", description: "y" }, noSpeech],
	[
		"no network",
		{
			code: "NETWORK_ERROR",
			title: "streaming.errors.cloudUnreachable.title",
			messageKey: "streaming.errors.cloudUnreachable.generic",
			description: "ENOTFOUND",
		},
		["Can't reach Corvalen Cloud", "Network request failed. Check your connection."],
	],
	["an expired session", { code: "AUTH_REQUIRED", title: "x" }, ["Session Expired", ""]],
	["a failed paste", pasteError("No tool."), ["Paste Error", "No tool."]],
	[
		"a strange code",
		{ code: "toString", title: "dictation.failed", description: "Install FFmpeg." },
		["The words could not be recognised", "Install FFmpeg."],
	],
	[
		"a missing microphone",
		describeMicrophoneError("NotFoundError", ""),
		["No Microphone Found", "No microphone was detected. Please connect a microphone and try again."],
	],
	[
		"an unknown microphone error",
		describeMicrophoneError("AbortError", "gone"),
		["Recording Error", "Failed to access microphone: gone"],
	],
])("what people read of %s", (_case, error, texts) => {
	const read = [getRecordingErrorTitle(error, findText), getRecordingErrorDescription(error, findText)];
	expect(read).toEqual(texts);
});

test.each([
	["Hey, Nova! Write a letter", "Nova", true],
	["the novation was fine", "Nova", false],
	["no va write a letter", "Nova", true],
	["hey corvallen write", "Corvalen", true],
	["core valen write", "Corvalen", true],
	["C13PO come here", "C.3PO", false],
	["a b c", "b", false],
	["write a letter to the office", "Corvalen", false],
	["a covalent bond, like coral in the sea", "Corvalen", false],
])("%j names %s: %s", (text, name, isNamed) => {
	expect(detectAgentName(text, name)).toBe(isNamed);
});

test.each([
	["sk-1", "groq", true],
	["  ", "groq", false],
	["your_groq_api_key_here", "groq", false],
	["your_openai_api_key_here", "custom", false],
])("%j is a key of %s: %s", (apiKey, provider, isValid) => {
	expect(isValidApiKey(apiKey, provider)).toBe(isValid);
});

test.each([
	["portal-helper", { supported: true }],
	["browser-portal", { supported: false, reason: "renderer-only" }],
	[undefined, { supported: false, reason: "unsupported" }],
] as const)("telling speakers apart in a dictation, with system audio by %s", (strategy, support) => {
	expect(getSpeakerDictationSupport(strategy)).toEqual(support);
});
