import "./markdown.css";
import { Component, memo, type ReactNode, useMemo } from "react";
import Markdown, { type Components, type ExtraProps } from "react-markdown";
import { isAllowedExternalUrl } from "#utils/app/externalLinks.ts";
import { splitMarkdown } from "#utils/lib/splitMarkdown.ts";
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
	const components = useMemo(
		() => drawLinks({ onNoteLink, nameNote, onCallTimeLink }),
		[onNoteLink, nameNote, onCallTimeLink],
	);
	return (
		<div className={classes("markdown", className)}>
			{blocks.map((text, place) => (
				<Block key={place} text={text} components={components} />
			))}
		</div>
	);
}

/** Models that repeat themselves write hundreds of marks in a row. Each one would be a quote or a list in the last one. */
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))){50}/m;

/** While an answer grows, only its last block is read again. */
const Block = memo(function Block({ text, components }: { text: string; components: Components }) {
	const plain = (
		<p dir="auto" className="whitespace-pre-wrap">
			{text.trim()}
		</p>
	);
	if (TOO_DEEP.test(text)) return plain;
	return (
		<Drawn otherwise={plain}>
			<Markdown components={components} rehypePlugins={LINKED_IMAGES} urlTransform={keepAddress}>
				{text}
			</Markdown>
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

const BADGE = /^(note|calltime):\/\/(\d+)$/;
const keepAddress = (url: string) => (BADGE.test(url) || isAllowedExternalUrl(url) ? url : "");

const drawLinks = ({ onNoteLink, nameNote, onCallTimeLink }: LinkHandlers): Components => ({
	a: ({ href = "", children }) => {
		const [, kind, digits] = (onNoteLink && BADGE.exec(href)) || [];
		const number = Number(digits);
		if (kind === "note") {
			const name = nameNote?.(number);
			return (
				<button
					type="button"
					className="cite"
					title={name}
					aria-label={name && typeof children === "string" ? `${children}: ${name}` : undefined}
					onClick={() => onNoteLink?.(number)}
				>
					{children}
				</button>
			);
		}
		if (kind === "calltime") {
			const title = `${Math.floor(number / 60)}:${String(number % 60).padStart(2, "0")}`;
			if (!onCallTimeLink)
				return (
					<span className="cite" title={title}>
						{children}
					</span>
				);
			return (
				<button type="button" className="cite" title={title} onClick={() => onCallTimeLink(number)}>
					{children}
				</button>
			);
		}
		if (!isAllowedExternalUrl(href)) return children;
		return (
			<a href={href} title={href} target="_blank" rel="noopener noreferrer">
				{children}
			</a>
		);
	},
});

/** Merely showing a picture would send its address, and whatever a model was talked into writing there. */
const LINKED_IMAGES = [() => (tree: Pick<Element, "children">) => linkImages(tree, false)];
type Element = NonNullable<ExtraProps["node"]>;
const BLOCK = /^(?:p|h\d|ul|ol|blockquote|table)$/;
/** Models write tables although they are asked not to. Nobody could read their rows in one line. */
const isTable = ({ tagName, children }: Element) =>
	tagName === "p" && children.some((child) => child.type === "text" && /\n\|/.test(child.value));
function linkImages(parent: Pick<Element, "children">, isInLink: boolean): void {
	parent.children = parent.children.map((node): Element["children"][number] => {
		if (node.type !== "element") return node;
		if (node.tagName !== "img") {
			if (BLOCK.test(node.tagName)) node.properties.dir = "auto"; // that of its own letters
			if (isTable(node)) node.properties.className = ["whitespace-pre-line"];
			linkImages(node, isInLink || node.tagName === "a");
			return node;
		}
		const href = String(node.properties.src ?? "");
		const text = { type: "text" as const, value: String(node.properties.alt || href) };
		return isInLink ? text : { type: "element", tagName: "a", properties: { href }, children: [text] };
	});
}
