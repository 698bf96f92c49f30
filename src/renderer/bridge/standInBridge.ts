import type { AppBridge } from "#bridge/appBridge.ts";

type Member = (...args: never[]) => unknown;

/** For a page outside the application: what isn't given refuses every request, and its events never come. */
export function standInBridge(members: Partial<AppBridge> = {}): AppBridge {
	const given: Partial<Record<string, Member>> = {
		getPlatform: () => "",
		listens: () => () => {},
		getPathForFile: () => "",
		getBuildSettings: () => ({
			authUrl: "",
			authKey: "",
			productUrl: "",
			termsUrl: "",
			privacyUrl: "",
			docsUrl: "",
			communityUrl: "",
			issuesUrl: "",
			supportEmail: "",
		}),
		...members,
	};
	const find = (_: object, name: string) =>
		given[name] ?? (/^(on|answer)[A-Z]/.test(name) ? () => () => {} : () => refuse(name));
	return new Proxy({}, { get: find }) as AppBridge;
}

/** Nobody need wait for the answer: a message without one would leave an unhandled refusal behind. */
function refuse(name: string): Promise<never> {
	const refusal = Promise.reject(new Error(`"${name}" works only in the application`));
	refusal.catch(() => {});
	return refusal;
}
