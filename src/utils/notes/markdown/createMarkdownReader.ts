import MarkdownIt from "markdown-it";
import cjkFriendly from "markdown-it-cjk-friendly";
import { linkify } from "./findAddresses.ts";
import {
	registerAddressRule,
	registerBrewChipRule,
	registerHeadingRule,
	registerHighlightRule,
	registerIndentRule,
	registerListRule,
	registerOuterBlanksRule,
	registerPlainSignsRule,
	registerPlainTitleRule,
	registerReferenceRule,
} from "./rules.ts";

/** Reads notes as their editor shows them. Tables and pictures stay text: it has no block for them. */
export function createMarkdownReader({ hasChips = true, isPlain = false } = {}): MarkdownIt {
	const md = new MarkdownIt({ html: false, linkify: true }).disable(["table", "image"]).use(cjkFriendly);
	Object.assign(md, { linkify, normalizeLinkText: (text: string) => text }); // an address keeps its letters
	registerAddressRule(md);
	registerHighlightRule(md);
	if (isPlain) {
		md.disable("entity"); // "&lt;" in the source of a page
		registerPlainSignsRule(md);
		registerPlainTitleRule(md);
	}
	if (hasChips) registerBrewChipRule(md);
	registerListRule(md);
	registerHeadingRule(md);
	registerReferenceRule(md);
	registerOuterBlanksRule(md);
	registerIndentRule(md);
	return md;
}
