import type { ParseKeys } from "i18next";
import { i18n } from "#renderer/app/i18n.ts";
import { useText } from "#renderer/ui/useText.ts";
import type { IntegrationListItem } from "#types/integrations.ts";

/** The first of these keys that has a text. Codes of other services make up some of them. */
export function useFirstText() {
	const t = useText();
	return (...keys: (string | undefined)[]): string | undefined => {
		const key = keys.find((one) => one && i18n.exists(one));
		return key && t(key as ParseKeys);
	};
}

/** An integration's own texts. */
export function useServiceText({
	i18nRoot,
	displayName,
}: Pick<IntegrationListItem, "i18nRoot" | "displayName">) {
	const find = useFirstText();
	const text = (name: string) => find(`${i18nRoot}.${name}`);
	return { text, find, title: text("title") ?? displayName };
}
