import MarkdownIt from "markdown-it";
import cjkFriendly from "markdown-it-cjk-friendly";
import { linkify } from "./findAddresses.ts";
import {
	registerAddressRule,
	registerBrewChipRule,
	registerHeadingRule,
	registerHighlightRule,
	registerIndentRule,
	registerItemRule,
	registerListRule,
	registerOuterBlanksRule,
	registerPlainSignsRule,
	registerPlainTitleRule,
	registerReferenceRule,
} from "./rules.ts";

/**
 * Reads notes as their editor shows them. Tables and pictures stay text: it has no block for them.
 * @param isNote of other texts, marks that Markdown itself doesn't know stay as they are: `~~gone~~`, `==mark==`, `- [ ]`
 */
export function createMarkdownReader({ hasChips = true, isPlain = false, isNote = true } = {}): MarkdownIt {
	const md = new MarkdownIt({ html: false, linkify: isNote }).disable(["table", "image"]).use(cjkFriendly);
	if (isNote) {
		Object.assign(md, { linkify, normalizeLinkText: (text: string) => text }); // an address keeps its letters
		registerAddressRule(md);
		registerHighlightRule(md);
	} else md.disable("strikethrough");
	if (isPlain) {
		md.disable("entity"); // "&lt;" in the source of a page
		registerPlainSignsRule(md);
		registerPlainTitleRule(md);
	}
	if (hasChips) registerBrewChipRule(md);
	registerItemRule(md);
	registerListRule(md, isNote);
	registerHeadingRule(md);
	registerReferenceRule(md, isNote);
	registerOuterBlanksRule(md);
	registerIndentRule(md);
	return md;
}
