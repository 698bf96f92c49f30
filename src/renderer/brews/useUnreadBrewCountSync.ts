/*
 * Reads the counts when the screen appears and again whenever brewRefreshTokens is replaced, until
 * the screen goes away.
 */
import { useEffect } from "react";
import { useActionProcessingStore } from "./brews.ts";
import { refreshUnreadBrewCounts } from "./unreadBrewCountStore.ts";

/** For the screen that shows the counts. */
export const useUnreadBrewCountSync = (): void =>
	useEffect(() => {
		void refreshUnreadBrewCounts();
		return useActionProcessingStore.subscribe(({ brewRefreshTokens }, before) => {
			if (brewRefreshTokens !== before.brewRefreshTokens) void refreshUnreadBrewCounts();
		});
	}, []);
