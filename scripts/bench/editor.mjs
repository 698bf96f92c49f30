import { load } from "./tools.mjs";

export const name = "editor";

const PART = `## Key points

* **Budget:** cut by 10 %
* **Hiring**
    * two engineers
    * one designer

First paragraph with **bold**, *italic*, ~~gone~~ and \`code\`, see [the page](https://example.org).

- [ ] You: send the draft
- [x] Them: review

${"So the first thing is that we need more chairs. The second is growth - roughly 3.5 % - by the spring. ".repeat(6)}

1. one
   - a
   - b
2. two

`;

/** Opening a long note, and a letter typed in it, beside an editor that only draws. */
export async function run(print) {
	const { startShell } = await load("testing/testShell.ts");
	const { startDesktop } = await load("testing/testDesktop.ts");
	const { buildPageScript } = await load("testing/buildScripts.ts");
	const script = await buildPageScript("src/testing/page/editorPage.ts");
	const desktop = await startDesktop();
	try {
		const running = await startShell({ desktop });
		const window = running.shell.windows.create({ width: 1000, height: 800 });
		window.show();
		await window.page.loadApp();
		await window.page.run(`${script}; 0`);
		const note = JSON.stringify(PART.repeat(Math.ceil(102_400 / PART.length)));
		const { open, bare, key } = await window.page.run(`measureEditor(${note})`);
		print(
			`opening a 100 KB note: ${open.toFixed(0)} ms, bare ${bare.toFixed(0)} ms, ratio ${(open / bare).toFixed(2)} (target: at most 1.3)`,
		);
		print(`a letter typed in it: ${key.toFixed(1)} ms (target: at most 8)`);
		await running.end();
	} finally {
		await desktop.end();
	}
}
