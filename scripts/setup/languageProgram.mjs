// languageProgram.mjs FILE: builds the engine of language models, and keeps its state in FILE. Started by the
// application as soon as somebody is going to use such a model.
import { demand, report } from "./besideApplication.mjs";
import { LANGUAGE_ENGINE } from "./debian.mjs";
import { languageEngine } from "./languageEngine.mjs";

try {
	if (!languageEngine.isBuilt()) await demand(LANGUAGE_ENGINE);
	await languageEngine.ensure();
	report({ language: { engine: "ready" } });
} catch ({ message }) {
	report({ language: { engine: "failed", problem: message } });
}
