import { ensureV1Suffix } from "./baseUrl.ts";
import type { Route } from "./routeOf.ts";

/** The two forms of OpenAI's interface. Servers of other makers often know the second one only. */
export type EndpointType = "responses" | "chat";
const PATHS: Record<EndpointType, string> = { responses: "/responses", chat: "/chat/completions" };
const BOTH: readonly EndpointType[] = ["responses", "chat"];

/** Where a server takes questions: the base, and the forms to try in this order. */
export interface QuestionAddress {
	base: string;
	types: readonly EndpointType[];
}
export const urlOf = (base: string, type: EndpointType): string => base + PATHS[type];

/** People also type the address of one request: that one is asked, as it stands. */
export function questionAddress({ provider, base, typed }: Route): QuestionAddress {
	const address = typed.replace(/\/+$/, "");
	const exact = BOTH.find((type) => address.toLowerCase().endsWith(PATHS[type]));
	if (exact) return { base: address.slice(0, -PATHS[exact].length), types: [exact] };
	const types = provider === "openrouter" ? BOTH.slice(1) : BOTH;
	return { base: typed ? ensureV1Suffix(base) : base, types };
}

/** Statuses of servers that don't know the form in which they were asked. Some say so in an answer that is none. */
const OTHER_FORM: readonly (number | undefined)[] = [200, 400, 404, 405, 415, 422, 500, 501];
/** Whether the same question may be understood in the other form. */
export const callsForOtherForm = (status: number | undefined): boolean => OTHER_FORM.includes(status);
