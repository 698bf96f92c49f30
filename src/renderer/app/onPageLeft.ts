/**
 * The last moment in which what a page sends still arrives: it is closed, reloaded or led elsewhere. A reload tells of it
 * earlier than of "pagehide", by which time nobody listens any more.
 */
export function onPageLeft(leave: () => void): () => void {
	const { navigation } = window as { navigation?: EventTarget }; // the type library doesn't know it yet
	const navigate = (event: Event) => {
		if (!(event as Event & { destination: { sameDocument: boolean } }).destination.sameDocument) leave();
	};
	addEventListener("pagehide", leave);
	navigation?.addEventListener("navigate", navigate);
	return () => {
		removeEventListener("pagehide", leave);
		navigation?.removeEventListener("navigate", navigate);
	};
}
