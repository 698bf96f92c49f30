import type { Purpose, ReasoningConfig } from "#types/reasoning.ts";
import type { ModelAnswer } from "#utils/reasoning/providerWire.ts";
import type { Route } from "#utils/reasoning/routeOf.ts";

/** The two forms of OpenAI's interface. Servers of other makers often know the second one only. */
export type QuestionForm = "responses" | "chat";

/** One question to a language model, whoever asks it. What isn't given is as usual for such a service. */
export interface ModelQuestion
	extends Pick<ReasoningConfig, "systemPrompt" | "temperature" | "maxTokens" | "disableThinking"> {
	purpose?: Purpose;
	route: Route;
	/** Empty where the server chooses. */
	model: string;
	/** Who has failed, in messages; without it, the service. */
	name?: string;
	text: string;
	/** Those to try, in this order, by somebody who remembers what the server has understood. */
	forms?: readonly QuestionForm[];
	/** Whoever asks waits no longer than they like, but lets the server load its model. */
	mayLoad?: boolean;
	/** Between the parts of an answer by Gemini, in place of a blank line; "" leaves them as they came. */
	separator?: string;
}

/** The question as one kind of service understands it. */
export interface ModelRequest {
	url: string;
	headers: Record<string, string>;
	body: object;
	form?: QuestionForm;
	/** Answers null when the reply is no answer at all. */
	read(reply: unknown): ModelAnswer | null;
	/** To say nothing is no failure: whoever dictates gets their own words. */
	mayBeMute?: boolean;
}
