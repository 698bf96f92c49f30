import type { ParakeetModelInfo, WhisperModelInfo } from "#models/builtInCatalogue.ts";
import { modelRegistry } from "./modelRegistry.ts";
import type { LocalPickerProvider } from "./pickers/LocalModelPicker.tsx";

const describe = (models: Record<string, WhisperModelInfo | ParakeetModelInfo>) =>
	Object.entries(models).map(([id, { name, size, sizeMb, description, descriptionKey, recommended }]) => ({
		id,
		name,
		size,
		sizeBytes: sizeMb * 1024 * 1024,
		description,
		descriptionKey,
		recommended,
	}));

/** What recognises speech on this computer, for a `LocalModelPicker`. */
export const localSpeechModels: Record<"whisper" | "parakeet", LocalPickerProvider> = {
	whisper: { id: "whisper", name: "Whisper", models: describe(modelRegistry.getWhisperModels()) },
	parakeet: { id: "nvidia", name: "NVIDIA", models: describe(modelRegistry.getParakeetModels()) },
};
