import "./prose.css";
import { type ComponentProps, memo, useId } from "react";
import Markdown, { type ExtraProps } from "react-markdown";
import remarkGfm from "remark-gfm";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { Checkbox } from "#renderer/ui/Checkbox.tsx";

/**
 * A note as it reads. Markup in it is shown as text, and links open in the user's browser. Drawn for a new text only:
 * a long one takes a second.
 */
export const NoteText = memo(function NoteText({ markdown }: { markdown: string }) {
	return (
		<div className="prose wrap-anywhere select-text">
			<Markdown
				remarkPlugins={[remarkGfm]}
				components={{
					a: ({ href, children }) => <Link href={href}>{children}</Link>,
					img: ({ src, alt }) => <Link href={src}>{alt || src}</Link>, // a note must not call its sender
					table: ({ children }) => (
						<div className="scroll mt-3">
							<table className="wrap-normal *:*:*:border-b *:*:*:border-border *:*:*:py-1 *:*:*:pe-4 *:*:*:text-start">
								{children}
							</table>
						</div>
					),
					ul: ({ className, children }) => <ul className={className && "tasks"}>{children}</ul>,
					li: ListItem,
					input: () => null, // the entry draws its own
				}}
			>
				{markdown}
			</Markdown>
		</div>
	);
});

const Link = ({ href, children }: Pick<ComponentProps<"a">, "href" | "children">) => (
	<a href={href} onClick={href ? createExternalLinkHandler(href) : undefined}>
		{children}
	</a>
);

/** An entry of a checklist can't be ticked here: it shows what the text says. */
function ListItem({ node, className, children }: ComponentProps<"li"> & ExtraProps) {
	const id = useId();
	if (!className) return <li>{children}</li>;
	const isDone = hasTick(node);
	return (
		<li className={isDone ? "done" : undefined}>
			<Checkbox
				checked={isDone}
				onChange={() => {}}
				disabled
				aria-labelledby={id}
				className="cursor-auto! opacity-100!"
			/>
			<span id={id}>{children}</span>
		</li>
	);
}

/** The box is the first thing in the entry, or in its first paragraph. */
function hasTick(node: ExtraProps["node"]): boolean {
	const first = node?.children.find((child) => child.type === "element");
	return first?.tagName === "p" ? hasTick(first) : first?.properties.checked === true;
}
