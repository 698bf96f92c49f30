import Markdown from "react-markdown";
import remarkGfm from "remark-gfm";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** A note as it reads. Markup in it is shown as text, and links open in the user's browser. */
export function NoteText({ markdown }: { markdown: string }) {
	return (
		<div className="prose select-text">
			<Markdown
				remarkPlugins={[remarkGfm]}
				components={{
					a: ({ href, children }) => (
						<a
							href={href}
							onClick={(event) => {
								event.preventDefault();
								const opened = href ? bridge.openExternal?.(href) : undefined;
								if (opened) inBackground(logger, "Opening a link", opened);
							}}
						>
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
