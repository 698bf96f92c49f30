// The licences of everything that comes along with Corvalen, in one file that its users can open.
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * Tested from the start of the name, in any case: "LICENSE-MIT.txt" and "Copying" match,
 * "third-party-license" doesn't.
 */
const OWN_TEXT = /^(licen[cs]e|copying|notice)/i;
const ENGINE = "node_modules/nodejs-whisper/cpp/whisper.cpp/LICENSE";

/**
 * Reads from node_modules, so the packages must be installed first. The build calls it before it
 * writes its mark: if a text can't be read, the error leaves the build unmarked, and the next
 * command makes it again.
 */
export function writeNotices(root) {
	const textOf = (...path) => readFileSync(join(root, ...path), "utf8").trim();
	const section = (title, ...texts) =>
		[`## ${title}`, ...texts.map((text) => `\`\`\`text\n${text}\n\`\`\``)].join("\n\n");
	const { packages } = JSON.parse(textOf("package-lock.json"));
	// The lock file lists the project itself under an empty path, and optional packages that this
	// platform may not have installed. Both are left out here, since the folder of a missing one
	// could not be listed below.
	const ofPackages = Object.entries(packages)
		.filter(([path, { dev }]) => path && !dev && existsSync(join(root, path)))
		.map(([path, { version, license = "see its own text" }]) => {
			const files = readdirSync(join(root, path), { withFileTypes: true });
			const texts = files.filter((file) => file.isFile() && OWN_TEXT.test(file.name));
			const title = `${path.replace(/.*node_modules\//, "")} ${version} (${license})`;
			return section(title, ...texts.map(({ name }) => textOf(path, name)));
		});
	const ofSpeech = [
		section("whisper.cpp, the speech engine (MIT)", textOf(ENGINE)),
		section(
			"llama.cpp, the engine of local language models (MIT)",
			"Copyright (c) 2023-2026 The ggml authors. Terms as for whisper.cpp.",
		),
		section("Whisper's model ggml-base.bin (MIT)", "Copyright (c) 2022 OpenAI. Terms as for whisper.cpp."),
		section("Silero's model of voices and silence (MIT)", textOf("resources/whisper-vad/LICENSE")),
	];
	const logos =
		"Copyright (c) LobeHub. Terms as for whisper.cpp. Each logo belongs to the company it stands for.";
	const ofPictures = [section("The providers' logos, from @lobehub/icons-static-svg 1.107.0 (MIT)", logos)];
	const intro = "Corvalen is built with the following. Their authors' terms apply to them.";
	const parts = ["# Third-party notices", intro, ...ofSpeech, ...ofPictures, ...ofPackages];
	writeFileSync(join(root, "NOTICES.md"), `${parts.join("\n\n")}\n`);
}
