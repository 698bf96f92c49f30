import "./markdown.css";
import type { Token } from "markdown-it";
import { Component, createElement, Fragment, memo, type ReactNode, useMemo } from "react";
import { isAllowedExternalUrl } from "#utils/app/externalLinks.ts";
import { splitMarkdown } from "#utils/lib/splitMarkdown.ts";
import { createMarkdownReader } from "#utils/notes/markdown/createMarkdownReader.ts";
import { classes } from "./classes.ts";

interface LinkHandlers {
	/** With it a link to `note://7` is a badge that opens the note. */
	onNoteLink?: (noteId: number) => void;
	/** What the badge leads to: it shows a number. */
	nameNote?: (noteId: number) => string | undefined;
	/** With it the badge of `calltime://62` can be pressed. */
	onCallTimeLink?: (seconds: number) => void;
}
interface MarkdownRendererProps extends LinkHandlers {
	content: string;
	className?: string;
}
/** Text of models and servers: no HTML, no pictures from elsewhere, links to the web and to mail only. */
export function MarkdownRenderer({ content, className, ...handlers }: MarkdownRendererProps) {
	const { onNoteLink, nameNote, onCallTimeLink } = handlers;
	const blocks = useMemo(() => splitMarkdown(content), [content]);
	const links = useMemo(
		() => ({ onNoteLink, nameNote, onCallTimeLink }),
		[onNoteLink, nameNote, onCallTimeLink],
	);
	return (
		<div className={classes("markdown", className)}>
			{blocks.map((text, place) => (
				<Block key={place} text={text} links={links} />
			))}
		</div>
	);
}

/** Models that repeat themselves write hundreds of marks in a row. Each one would be a quote or a list in the last one. */
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))){50}/m;

/** While an answer grows, only its last block is read again. */
const Block = memo(function Block({ text, links }: { text: string; links: LinkHandlers }) {
	const plain = (
		<p dir="auto" className="whitespace-pre-wrap">
			{text.trim()}
		</p>
	);
	if (TOO_DEEP.test(text)) return plain;
	return (
		<Drawn otherwise={plain}>
			<Blocks text={text} links={links} />
		</Drawn>
	);
});

/** No text is worth the window: what can't be drawn is shown as it was written. */
class Drawn extends Component<{ otherwise: ReactNode; children: ReactNode }, { hasFailed: boolean }> {
	override state = { hasFailed: false };
	static getDerivedStateFromError() {
		return { hasFailed: true };
	}
	override render() {
		return this.state.hasFailed ? this.props.otherwise : this.props.children;
	}
}

const reader = createMarkdownReader({ hasChips: false, isNote: false }).enable("image");
reader.validateLink = () => true; // who draws a link looks where it leads

const Blocks = ({ text, links }: { text: string; links: LinkHandlers }) =>
	createElement(Fragment, null, ...draw(reader.parse(text, {}), links));

const BLOCK = /^(?:p|h\d|ul|ol|blockquote)$/;
/** Models write tables, lists of sources and days that are no lists here. Nobody could read their rows in one line. */
const HAS_ROWS = /\n(?:\||\[[^\]]+\]:|\d+\.\s)/;
function draw(tokens: Token[], links: LinkHandlers): ReactNode[] {
	let nodes: ReactNode[] = [];
	const open: { token: Token; around: ReactNode[] }[] = [];
	for (const [place, token] of tokens.entries()) {
		if (token.type === "inline") nodes.push(...draw(token.children ?? [], links));
		else if (token.nesting === 0) {
			const isInLink = open.some(({ token: { type } }) => type === "link_open");
			nodes.push(drawLeaf(token, links, isInLink));
		} else if (token.nesting === 1) {
			open.push({ token, around: nodes });
			nodes = [];
		} else {
			const { token: opened, around } = open.pop() ?? { token, around: [] };
			const { tag, hidden } = opened;
			const dir = BLOCK.test(tag) ? "auto" : undefined; // that of its own letters
			const hasRows = tag === "p" && HAS_ROWS.test(tokens[place - 1]?.content ?? "");
			const className = hasRows ? "whitespace-pre-line" : undefined;
			const start = opened.attrGet("start") ?? undefined; // of a numbered list
			if (hidden && !hasRows) around.push(...nodes);
			else if (tag === "a")
				around.push(createElement(Link, { ...links, href: opened.attrGet("href") ?? "" }, ...nodes));
			else around.push(createElement(tag, { dir, className, start }, ...nodes));
			nodes = around;
		}
	}
	return nodes;
}
function drawLeaf(token: Token, links: LinkHandlers, isInLink: boolean): ReactNode {
	const { type, tag, content } = token;
	if (type === "softbreak") return "\n";
	if (type === "image") {
		// Merely showing a picture would send its address, and whatever a model was talked into writing there.
		const href = token.attrGet("src") ?? "";
		return isInLink ? content || href : createElement(Link, { ...links, href }, content || href);
	}
	const words = tag ? createElement(tag, null, content || undefined) : content;
	return type === "fence" || type === "code_block" ? <pre>{words}</pre> : words;
}

/** Its number stands in the line of the word before it, and is no part of it: copied behind "900" it made 9001. */
const BADGE = /^(note|calltime):\/\/(\d+)$/;
const WORD_JOINER = <span className="select-none">{"\u2060"}</span>;
interface LinkProps extends LinkHandlers {
	href: string;
	children?: ReactNode;
}
function Link({ href, children, ...handlers }: LinkProps) {
	const [, kind, digits] = (handlers.onNoteLink && BADGE.exec(href)) || [];
	if (kind) {
		return (
			<>
				{WORD_JOINER}
				<Badge isNote={kind === "note"} number={Number(digits)} {...handlers}>
					{children}
				</Badge>
			</>
		);
	}
	if (!isAllowedExternalUrl(href)) return children;
	return (
		<a href={href} title={href} target="_blank" rel="noopener noreferrer">
			{children}
		</a>
	);
}
interface BadgeProps extends LinkHandlers {
	isNote: boolean;
	/** Of the note, or seconds of the call. */
	number: number;
	children?: ReactNode;
}
function Badge({ isNote, number, children, onNoteLink, nameNote, onCallTimeLink }: BadgeProps) {
	if (isNote) {
		const name = nameNote?.(number);
		return (
			<button
				type="button"
				className="cite select-none"
				title={name}
				aria-label={name && typeof children === "string" ? `${children}: ${name}` : undefined}
				onClick={() => onNoteLink?.(number)}
			>
				{children}
			</button>
		);
	}
	const title = `${Math.floor(number / 60)}:${String(number % 60).padStart(2, "0")}`;
	if (!onCallTimeLink)
		return (
			<span className="cite select-none" title={title}>
				{children}
			</span>
		);
	return (
		<button type="button" className="cite select-none" title={title} onClick={() => onCallTimeLink(number)}>
			{children}
		</button>
	);
}
