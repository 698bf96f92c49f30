// The licences of everything that comes along with Corvalen, in one file that its users can open.
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const OWN_TEXT = /^(licen[cs]e|copying|notice)/i;

export function writeNotices(root) {
	const { packages } = JSON.parse(readFileSync(join(root, "package-lock.json"), "utf8"));
	const sections = Object.entries(packages)
		.filter(([path, { dev }]) => path && !dev && existsSync(join(root, path)))
		.map(([path, { version, license = "see its own text" }]) => {
			const folder = join(root, path);
			const texts = readdirSync(folder, { withFileTypes: true })
				.filter((file) => file.isFile() && OWN_TEXT.test(file.name))
				.map(({ name }) => readFileSync(join(folder, name), "utf8").trim());
			const title = `## ${path.replace(/.*node_modules\//, "")} ${version} (${license})`;
			return [title, ...texts.map((text) => `\`\`\`text\n${text}\n\`\`\``)].join("\n\n");
		});
	const intro = "Corvalen is built with the following packages. Their authors' terms apply to them.";
	writeFileSync(join(root, "NOTICES.md"), `# Third-party notices\n\n${intro}\n\n${sections.join("\n\n")}\n`);
}
