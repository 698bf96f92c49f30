import { useEffect, useRef, useState } from "react";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** The card is drawn off the edge first, so that there is something to slide in. */
const DRAW_MS = 50;
/** Most of the way out; the main process closes the window with the answer. */
const LEAVE_MS = 200;

interface NoticeSource<T> {
	listen: ((take: (data: T) => void) => () => void) | undefined;
	fetch: (() => Promise<T | null>) | undefined;
	tellReady: ((height: number) => Promise<unknown>) | undefined;
}

/** Of the whole page. Only layout asks for the fonts, and others take more lines. */
async function measureHeight(): Promise<number> {
	const { documentElement: root, fonts } = document;
	if (root.scrollHeight > 0) await fonts.ready;
	return root.scrollHeight;
}

/** What a notice shows, whichever way it arrives first, and its way in and out. `source` never changes. */
export function useNotice<T>(source: NoticeSource<T>) {
	const [data, setData] = useState<T | null>(null);
	const [isShown, setIsShown] = useState(false);
	const [isAnswered, setIsAnswered] = useState(false);
	const hasAnswer = useRef(false);

	useEffect(() => {
		let isSettled = false;
		let drawing: ReturnType<typeof setTimeout>;
		const take = (arrived: T | null | undefined) => {
			if (!arrived || isSettled) return;
			isSettled = true;
			setData(arrived);
			drawing = setTimeout(() => {
				setIsShown(true);
				inBackground(logger, "Showing the notice", async () => source.tellReady?.(await measureHeight()));
			}, DRAW_MS);
		};
		const stop = source.listen?.(take);
		inBackground(logger, "Fetching the notice", async () => take(await source.fetch?.()));
		return () => {
			isSettled = true;
			clearTimeout(drawing);
			stop?.();
		};
	}, [source]);

	/** Only the first answer counts. `readMs` leaves time to read what the button says now. */
	const answer = (send: () => Promise<unknown> | undefined, { readMs = 0 } = {}) => {
		if (!data || hasAnswer.current) return;
		hasAnswer.current = true;
		setIsAnswered(true);
		setTimeout(() => setIsShown(false), readMs);
		setTimeout(() => inBackground(logger, "Answering the notice", async () => send()), readMs + LEAVE_MS);
	};
	return { data, isShown, isAnswered, answer };
}
