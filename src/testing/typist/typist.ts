/*
 * Carries out planned steps in a real note with keyboard, mouse and clipboard, and checks the
 * result after each. work keeps what was shown before a step, lets _take act, reads the page again
 * and has expectTexts and compare judge it. Leaving goes through _leave, which turns to another
 * note and back and holds both the screen and the stored Markdown against what was shown. The
 * steps must run one at a time, as they share one keyboard, one clipboard and one count of Pause
 * keys. shrink replays work with ever fewer steps.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Editor } from "@tiptap/core";
import type { TestApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";
import {
	bare,
	compare,
	compareFormats,
	type Difference,
	expectTexts,
	type Shown,
	textOfStored,
	WORDS_AFTER_LOOK,
} from "./expectText.ts";
import { ADDRESSES, type Step } from "./planWork.ts";

/**
 * _open marks the editor it leaves with data-left, so this doesn't match the old one while the
 * next note is loading.
 */
const BODY = `document.querySelector('[aria-label="Note body"]:not([data-left])')`;

/** Runs in the page. */
function look({ state: { doc, selection } }: Editor): Shown {
	// Positions in the document also count the borders of nodes. The length of the text up to a
	// position turns it into an offset in that text, which is how from and to are found.
	const textTo = (end: number) =>
		doc.textBetween(0, end, "\n", ({ type }) => (type.name === "hardBreak" ? "\n" : "▪"));
	const blocks: Shown["blocks"] = [];
	doc.descendants((node, pos) => {
		if (node.isInline || (!node.isTextblock && !node.isAtom)) return;
		const $pos = doc.resolve(pos);
		const around = Array.from({ length: $pos.depth }, (_, depth) => {
			const { type, attrs, children } = $pos.node(depth + 1);
			const above = children.slice(0, $pos.index(depth + 1));
			// The bullet marks a block that begins its list item. Blank blocks above it don't
			// count, as they aren't recorded either.
			const isFirst = type.name.endsWith("Item") && above.every((block) => !block.textContent.trim());
			return `${type.name}${attrs.checked ? " done" : ""}${isFirst ? " •" : ""}`;
		});
		const words: Shown["blocks"][0]["words"] = [];
		let isOpen = false;
		node.forEach((child) => {
			// Formats that may change without harm are dropped: the link of a text that its own
			// address contains, and a highlight on code. The rest is sorted, so the order of marks
			// makes no difference.
			const marks = child.marks
				.filter(({ attrs }) => !attrs.href || !decodeURI(attrs.href).includes(child.text ?? "")) // a link by itself
				.filter(
					({ type }, _at, all) =>
						type.name !== "highlight" || !all.some((other) => other.type.name === "code"),
				)
				.map(({ type, attrs }) => attrs.href ?? type.name)
				.sort((one, other) => one.localeCompare(other))
				.join();
			// Each change of format begins a new child, so isOpen outlives the loop over one
			// child: a bold "bo" followed by a plain "ld" stays one word. A child without text
			// counts as a blank and ends the word.
			for (const letter of child.text ?? " ") {
				const isBlank = !letter.trim();
				if (!isBlank && !isOpen) words.push([]);
				if (!isBlank) words.at(-1)?.push({ letter, marks });
				isOpen = !isBlank;
			}
		});
		if (words.length > 0 || node.isAtom)
			blocks.push({ place: [...around, `${node.type.name}${node.attrs.level ?? ""}`].join(" > "), words });
	});
	return {
		text: textTo(doc.content.size),
		from: textTo(selection.from).length,
		to: textTo(selection.to).length,
		blocks,
	};
}

/** Somebody who types into notes, and compares what was typed, shown, stored and shown again. */
export class Typist {
	/**
	 * Gives each run of work a title of its own, the replays of shrink included.
	 */
	private notes = 0;
	/**
	 * How many Pause keys were sent; window.pauses in the page counts those that arrived.
	 */
	private pauses = 0;

	private constructor(
		private readonly app: TestApp,
		/** The note that they turn to in between. */
		private readonly other: number,
	) {}
	static async sitDown(app: TestApp): Promise<Typist> {
		await app.main(async ({ made }) => {
			await made.windowManager.createControlPanelWindow();
			made.windowManager.controlPanelWindow?.focus();
		});
		const typist = new Typist(app, await createNote(app, "Other"));
		// Listening on the window in the capture phase, it hears the key before the editor does.
		// It has to be there before the first _use, which would otherwise wait in vain.
		const count = `({ key }) => key === "Pause" && window.pauses++`;
		await typist._page(`{ window.pauses = 0; addEventListener("keyup", ${count}, true); }`);
		return typist;
	}

	/** The first difference, or null. */
	async work(steps: readonly Step[]): Promise<Difference | null> {
		let title = `Note ${++this.notes}`;
		const id = await createNote(this.app, title);
		await this._open(id, title);
		let copied: string | null = "copied before";
		await this._copy(copied);
		const earlier: string[] = [];
		let now = await this._look();
		try {
			// The added leave has the stored text checked even when the plan has none at its end.
			for (const step of [...steps, ["leave", ""] as const]) {
				const [kind, value] = step;
				const before = now;
				// The newest comes first. After "ctrl+z ctrl+y" the text may be any of these.
				earlier.unshift(now.text);
				if (kind === "leave") {
					const difference = await this._leave(id, title, before);
					if (difference) return difference;
				} else await this._take(step, id);
				const titled = await this._page<string>("document.querySelector('.note-title').textContent");
				// A single click types a letter: "title 0.6 1" matches, "title 0.3 2" doesn't.
				// Where the click lands between the letters isn't known, so each place is allowed.
				const wanted = /^title .* 1$/.test(step.join(" ")) ? withLetter(title) : [title];
				if (!wanted.includes(titled)) return { kind: `title after ${kind}`, wanted: title, now: titled };
				title = titled;
				// From here on the clipboard holds the pasted value, perhaps as HTML. Null makes
				// expectTexts accept any text after the next ctrl+v, until something is copied
				// again.
				if (kind === "paste") copied = null;
				if (/^ctrl\+[cx]$/.test(value) && before.from < before.to)
					copied = before.text.slice(before.from, before.to);
				now = await this._look();
				// After a click or a look the note must have the keyboard by itself. After other
				// steps it is given back here, so that the next keys arrive.
				if (!(await this._hasFocus())) {
					if (kind === "click" || kind === "look") return { kind: `keyboard after ${kind} ${value}` };
					await this._page(`${BODY}.focus()`);
				}
				// No texts means no comparison: _leave has already judged a leave, and after an
				// undo any text may stand there.
				const texts = kind === "leave" ? null : expectTexts(step, before, copied, earlier);
				const what = `screen after ${kind === "key" ? value : kind}`;
				const difference = texts && compare(what, texts, now.text);
				if (difference) return difference;
			}
			return null;
		} finally {
			// Runs on each way out, so the many replays of shrink don't pile up notes.
			await this.app.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
		}
	}
	/** Fewer steps and shorter words with the same difference. */
	async shrink(steps: readonly Step[], { kind }: Difference): Promise<readonly Step[]> {
		// Only the kind has to agree, as fewer steps naturally leave other texts.
		const isSame = async (some: readonly Step[]) => (await this.work(some))?.kind === kind;
		let least = steps;
		// The stretch to leave out is halved each round: 30 steps are tried with 15, 7, 3 and 1.
		// Going from the end to the beginning, a removal doesn't move the places still to be
		// tried.
		for (let size = steps.length >> 1; size > 0; size >>= 1) {
			for (let at = least.length - size; at >= 0; at -= size) {
				const fewer = [...least.slice(0, at), ...least.slice(at + size)];
				if (await isSame(fewer)) least = fewer;
			}
		}
		// This goes on walking the list as it is now while least is replaced. The positions stay
		// right because one step is exchanged for one step.
		for (const [at, [name, value]] of least.entries()) {
			if (name !== "type") continue;
			const withWords = (parts: string[]) => [
				...least.slice(0, at),
				[name, parts.join("")] as const,
				...least.slice(at + 1),
			];
			// Splits behind each blank, so "milk so " becomes "milk " and "so ", and joining the
			// parts gives the value back. One part remains in any case.
			let parts = value.split(/(?<=\s)/);
			for (let part = parts.length - 1; part >= 0 && parts.length > 1; part--) {
				const fewer = [...parts.slice(0, part), ...parts.slice(part + 1)];
				if (await isSame(withWords(fewer))) parts = fewer;
			}
			least = withWords(parts);
		}
		return least;
	}

	private _page<T>(expression: string): Promise<T> {
		return this.app.page<T>("controlPanelWindow", expression);
	}
	private _look(): Promise<Shown> {
		// The source of look is sent to the page, so it can't use anything of this module except
		// types.
		return this._page(`(${String(look)})(${BODY}.editor)`);
	}
	private _hasFocus(): Promise<boolean> {
		return this._page(`document.activeElement === ${BODY}`);
	}
	private async _open(id: number, title: string): Promise<void> {
		await this._page(`${BODY}?.setAttribute("data-left", "")`);
		await this.app.main(
			({ made }, noteId) =>
				made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null }),
			id,
		);
		const isTitled = `document.querySelector(".note-title")?.textContent === "${title}"`;
		await until(() => this._page(`Boolean(${BODY}?.editor) && ${isTitled}`));
		await this._page(`${BODY}.editor.commands.focus("end")`);
		await until(() => this._hasFocus());
	}
	private async _leave(id: number, title: string, before: Shown): Promise<Difference | null> {
		await this._open(this.other, "Other");
		// Read while the other note is open, so it is what leaving has stored, before opening the
		// note again could change it.
		const { content } = await this._page<{ content: string }>(`appBridge.getNote(${id})`);
		await this._open(id, title);
		const after = await this._look();
		const letters = compare("opened again", [before.text], after.text);
		if (letters) return { ...letters, stored: content };
		const formats = compareFormats(before, after);
		if (formats) return { ...formats, stored: content };
		// Only an address between two blanks must be stored letter by letter; next to other signs
		// it may be part of a format.
		const spoiled = ADDRESSES.find(
			(address) => before.text.includes(` ${address} `) && !content.includes(address),
		);
		if (spoiled) return { kind: "stored: address", wanted: spoiled, stored: content };
		const [wanted, now] = [bare(before.text), bare(textOfStored(content))];
		return wanted === now ? null : { kind: "stored: LETTERS", wanted, now, stored: content };
	}

	private async _take([kind, value]: Step, id: number): Promise<void> {
		switch (kind) {
			case "type":
				// "--" lets a text begin with "-", as list signs do. "--args 1" ends the text
				// after one argument, so the Pause that _use adds is pressed, not typed.
				return this._use("type", "--delay", "4", "--args", "1", "--", value);
			case "key":
				return this._use("key", "--delay", "4", ...value.split(" "));
			case "press":
				return this._pressTool(value);
			case "click":
				return this._pointAt("article", ...value.split(" ").map(Number));
			case "look":
				if (value.startsWith("ctrl")) await this._use("key", value);
				else await this._pointAt(value);
				// Escape must not be sent before the layer is there, or it would close nothing and
				// the words would go into the layer.
				await until(() => this._page(`document.querySelector(".layer, .layer-dialog") !== null`), value);
				return this._use("key", "Escape", "type", "--delay", "4", "--args", "1", "--", WORDS_AFTER_LOOK);
			case "link":
				await this._pressTool("Link");
				await until(() => this._page(`document.activeElement.ariaLabel === "Link address"`));
				// ctrl+a marks an address that is already in the field, so that the new one
				// replaces it.
				await this._use("key", "ctrl+a", "type", "--args", "1", value, "key", "Return");
				await until(() => this._hasFocus());
				return;
			case "paste":
				await this._copy(value);
				return this._use("key", "ctrl+v");
			case "append": {
				const add = `({ content }) => appBridge.updateNote(${id}, { content: content.trimEnd() + ${JSON.stringify(`\n\n${value}\n`)} })`;
				// Written from the main window, so the change reaches the open note from outside,
				// as another writer's would.
				await this.app.page("mainWindow", `appBridge.getNote(${id}).then(${add})`);
				// Of a chip only its title is waited for, of a body its last line, which says that
				// all before it is there.
				const last = JSON.stringify(value.startsWith("[brew") ? "Plan" : value.split("\n").at(-1));
				await until(() => this._page(`${BODY}.innerText.includes(${last})`));
				return;
			}
			case "title": {
				const [place, clicks] = value.split(" ").map(Number);
				await this._pointAt(".note-title", place, 0.5, clicks);
				if (clicks === 1) return this._use("key", "z", "Return");
				return this._pointAt("article", 0.02, 0.5); // what is marked there is nothing for the next click
			}
			case "leave":
			case "pause":
				await new Promise((next) => setTimeout(next, Number(value)));
		}
	}
	/** Keys arrive in their order, so the last one says that all are there. */
	private async _use(...hands: string[]): Promise<void> {
		await this.app.desktop.run("xdotool", ...hands, "key", "Pause");
		this.pauses++;
		await until(() => this._page(`window.pauses >= ${this.pauses}`));
	}
	private async _pointAt(selector: string, toX = 0.5, toY = 0.5, clicks = 1): Promise<void> {
		// The rectangle is relative to the page while xdotool wants places on the screen. What the
		// outer size has beyond the inner one is taken to lie left of the page and above it.
		const place = await this._page<number[]>(`(({ x, y, width, height }) => [
			screenX + outerWidth - innerWidth + x + width * ${toX}, screenY + outerHeight - innerHeight + y + height * ${toY},
		].map(Math.round))(document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect())`);
		const click = ["mousedown", "1", "sleep", "0.1", "mouseup", "1"];
		await this._use("mousemove", ...place.map(String), ...Array(clicks).fill(click).flat());
	}
	private _pressTool(name: string): Promise<void> {
		return this._page(`document.querySelector('[aria-label="Formatting"] [aria-label="${name}"]').click()`);
	}
	private async _copy(text: string): Promise<void> {
		const file = join(this.app.home, "copied");
		writeFileSync(file, text);
		const type = text.startsWith("<") ? "text/html" : "UTF8_STRING";
		// xclip stays in the background to serve the clipboard. With its output sent away it holds
		// no pipe open that the caller could wait for.
		await this.app.desktop.run("sh", "-c", `xclip -selection clipboard -t ${type} ${file} >/dev/null 2>&1`);
	}
}
/** Typed at any place of it. */
const withLetter = (title: string) =>
	Array.from({ length: title.length + 1 }, (_, at) => `${title.slice(0, at)}z${title.slice(at)}`);
const createNote = (app: TestApp, title: string) =>
	app.main(({ made }, name) => made.databaseManager.saveNote(name, "").note.id, title);
