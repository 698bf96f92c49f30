import { useLayoutEffect, useRef } from "react";

const AT_END_PX = 24;

/**
 * Keeps a scrolled box at its end while it grows, unless its reader has gone elsewhere in it. Each new `call` brings the
 * reader back.
 */
export function useFollowedEnd(content: unknown, call: string | null) {
	const ref = useRef<HTMLDivElement>(null);
	const isFollowing = useRef(true);
	const place = useRef(0);
	useLayoutEffect(() => {
		if (call !== null) isFollowing.current = true;
	}, [call]);
	// oxlint-disable-next-line react/exhaustive-deps -- it is what makes the box grow
	useLayoutEffect(() => {
		const box = ref.current;
		if (!box || !isFollowing.current) return;
		box.scrollTop = box.scrollHeight;
		place.current = box.scrollTop;
	}, [content]);
	const onScroll = () => {
		const box = ref.current;
		if (!box) return;
		const isOnWayUp = box.scrollTop < place.current; // a finger moves little between two words
		const below = box.scrollHeight - box.scrollTop - box.clientHeight;
		isFollowing.current = below < (isOnWayUp ? 1 : AT_END_PX);
		place.current = box.scrollTop;
	};
	return { ref, onScroll };
}
