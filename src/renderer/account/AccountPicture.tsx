import { type ReactNode, useEffect, useState } from "react";

const LIMIT_MS = 15_000;

/** Pages show no pictures from elsewhere, so that it is fetched first. Null until it is there, and where there is none. */
function usePicture(address: string | undefined): string | null {
	const [picture, setPicture] = useState<string | null>(null);
	useEffect(() => {
		if (!address) return;
		let shown = "";
		const stop = new AbortController();
		const load = async () => {
			const response = await fetch(address, {
				signal: AbortSignal.any([stop.signal, AbortSignal.timeout(LIMIT_MS)]),
			});
			const found = await response.blob();
			if (!response.ok || !found.type.startsWith("image/") || stop.signal.aborted) return;
			shown = URL.createObjectURL(found);
			setPicture(shown);
		};
		load().catch(() => {}); // the name says who it is
		return () => {
			stop.abort();
			setPicture(null);
			URL.revokeObjectURL(shown);
		};
	}, [address]);
	return picture;
}

interface AccountPictureProps {
	address: string | undefined;
	/** Who is to be seen. */
	name: string;
	/** Without a picture. */
	children: ReactNode;
}
export function AccountPicture({ address, name, children }: AccountPictureProps) {
	const picture = usePicture(address);
	return picture ? <img className="size-full object-cover" src={picture} alt={name} /> : children;
}
