import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ConversationPreview } from "#types/chat.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const LISTED = 200;

interface Lists {
	/** Null until they are first read. */
	active: ConversationPreview[] | null;
	archived: ConversationPreview[] | null;
}
/** Both lists of conversations, read again with each new key. What can't be read stays as it was. */
export function useConversations(refreshKey: number): Lists & { isLoading: boolean } {
	const [lists, setLists] = useState<Lists>({ active: null, archived: null });
	const [loadedKey, setLoadedKey] = useState<number | null>(null);
	useEffect(() => {
		let isOutdated = false;
		const read = async () => {
			const both = [false, true].map((archived) =>
				bridge.getAgentConversationsWithPreview(LISTED, 0, archived),
			);
			const [active = [], archived = []] = await Promise.all(both);
			if (!isOutdated) setLists({ active, archived });
		};
		void read()
			.catch((error: unknown) =>
				logger.warn("The conversations could not be read", { error: errorMessage(error) }, "agent"),
			)
			.then(() => !isOutdated && setLoadedKey(refreshKey));
		return () => {
			isOutdated = true;
		};
	}, [refreshKey]);
	return { ...lists, isLoading: loadedKey !== refreshKey };
}
