// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { MarkdownRenderer } from "./MarkdownRenderer.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// 2200 and 1200 marks are beyond the 50 at which a block is shown plain without being read. "*a "
// isn't counted there, since no blank follows the star, so that case does reach the reader.
test.each([
	["quotes in quotes", ">".repeat(2200)],
	["lists in lists", "- ".repeat(1200)],
	["stresses in stresses", "*a ".repeat(20_000)],
])("%s without end are shown as they were written, and the rest as ever", (_case, marks) => {
	// React reports here what an error boundary has caught.
	vi.spyOn(console, "error").mockImplementation(() => {});
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() => root.render(<MarkdownRenderer content={`**Before**\n\n${marks}end\n\nAfter`} />));
	expect([...place.querySelectorAll("p")].map((line) => line.textContent)).toEqual([
		"Before",
		`${marks}end`,
		"After",
	]);
	act(() => root.unmount());
});

/**
 * Markdown takes such lines for definitions of links, which draw nothing, so the votes would
 * vanish.
 */
const votes = "[Anna]: yes\n[Bob]: no";
test.each([
	[
		"stressed words without blanks around them",
		"これは**「強調」**です",
		"これは<strong>「強調」</strong>です",
	],
	["marks of notes", "~~gone~~ ==mark==\n\n[ ] a", "~~gone~~ ==mark==[ ] a"],
	["lines that only look like links' addresses", `Votes:\n\n${votes}\n\nEnd`, `Votes:${votes}End`],
	["a name in brackets that such a line begins with", "[Anna] came\n\n[Anna]: yes", "[Anna] came[Anna]: yes"],
	["sources beside a link", "[1](https://a.example)\n\n[1]: b", "<a>1</a>[1]: b"],
	["an address that a link needs", "[this][1]\n\n[1]: https://example.org", "<a>this</a>"],
	["a script behind a word", "[word](javascript:alert(1))", "word"],
	["a picture", "![map](https://example.org/?secret)", "<a>map</a>"],
	["HTML", "<b>a</b>", "&lt;b&gt;a&lt;/b&gt;"],
])("what is drawn of %s", (_case, content, drawn) => {
	const place = document.createElement("div");
	act(() => createRoot(place).render(<MarkdownRenderer content={content} />));
	const html = place.querySelector(".markdown")?.innerHTML;
	// Paragraphs lose their tags and links their attributes, so two blocks run together in the
	// expected text: "[Anna] came[Anna]: yes".
	expect(html?.replace(/<\/?p\b[^>]*>/g, "").replace(/<a [^>]*>/g, "<a>")).toBe(drawn);
});

test("each block takes its direction from its own letters", () => {
	const place = document.createElement("div");
	act(() => createRoot(place).render(<MarkdownRenderer content={"# א\n\nb\n\n- ג\n\n> ד"} />));
	// The fifth is the paragraph inside the quote. The one in the list item is hidden, as the list
	// is tight, and draws no `p`.
	const blocks = place.querySelectorAll<HTMLElement>("h1, p, ul, blockquote");
	expect([...blocks].map(({ dir }) => dir)).toEqual(["auto", "auto", "auto", "auto", "auto"]);
});

test("the rows of a table stand in lines of their own, and so do days", () => {
	const place = document.createElement("div");
	const table = "| Who | Price |\n|---|---|\n| **Ines** | 5 |";
	// Only "Both\noffers:" has no row after its line break, so its class stays empty. The indent
	// of two blanks keeps the second table in the list item, whose hidden paragraph is drawn after
	// all because it has rows.
	const content = `Both\noffers:\n\n${table}\n\n- In a list:\n${table.replace(/^/gm, "  ")}\n\n1. Mai: Ines\n2. Mai: Ben`;
	act(() => createRoot(place).render(<MarkdownRenderer content={content} />));
	const looks = [...place.querySelectorAll("p")].map(({ className }) => className);
	expect(looks).toEqual(["", ...Array(3).fill("whitespace-pre-line")]);
});
