import { useLayoutEffect, useRef } from "react";

const AT_END_PX = 24;

/**
 * Keeps a scrolled box at its end while it grows, unless its reader has gone elsewhere in it. Each new `call` brings the
 * reader back.
 */
export function useFollowedEnd(content: unknown, call: string | null) {
	const ref = useRef<HTMLDivElement>(null);
	const isFollowing = useRef(true);
	useLayoutEffect(() => {
		if (call !== null) isFollowing.current = true;
	}, [call]);
	// oxlint-disable-next-line react/exhaustive-deps -- it is what makes the box grow
	useLayoutEffect(() => {
		const box = ref.current;
		if (box && isFollowing.current) box.scrollTop = box.scrollHeight;
	}, [content]);
	const onScroll = () => {
		const box = ref.current;
		if (box) isFollowing.current = box.scrollHeight - box.scrollTop - box.clientHeight < AT_END_PX;
	};
	return { ref, onScroll };
}
