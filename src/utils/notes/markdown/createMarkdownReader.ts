import MarkdownIt from "markdown-it";
import cjkFriendly from "markdown-it-cjk-friendly";
import { linkify } from "./findAddresses.ts";
import {
	registerAddressRule,
	registerBrewChipRule,
	registerHeadingRule,
	registerHighlightRule,
	registerLastBlankRule,
	registerReferenceRule,
	registerTaskRule,
} from "./rules.ts";

/** Reads notes as their editor shows them. Tables and pictures stay text: it has no block for them. */
export function createMarkdownReader({ hasChips = true } = {}): MarkdownIt {
	const md = new MarkdownIt({ html: false, linkify: true }).disable(["table", "image"]).use(cjkFriendly);
	Object.assign(md, { linkify, normalizeLinkText: (text: string) => text }); // an address keeps its letters
	registerAddressRule(md);
	registerHighlightRule(md);
	if (hasChips) registerBrewChipRule(md);
	registerTaskRule(md);
	registerHeadingRule(md);
	registerReferenceRule(md);
	registerLastBlankRule(md);
	return md;
}
