import Markdown from "react-markdown";
import remarkGfm from "remark-gfm";
import { createExternalLinkHandler } from "#hooks/app/externalLinks.ts";

/** A note as it reads. Markup in it is shown as text, and links open in the user's browser. */
export function NoteText({ markdown }: { markdown: string }) {
	return (
		<div className="prose select-text">
			<Markdown
				remarkPlugins={[remarkGfm]}
				components={{
					a: ({ href, children }) => (
						<a href={href} onClick={href ? createExternalLinkHandler(href) : undefined}>
							{children}
						</a>
					),
				}}
			>
				{markdown}
			</Markdown>
		</div>
	);
}
