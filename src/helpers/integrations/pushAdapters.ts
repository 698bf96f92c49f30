import type {
	IntegrationConnectResult,
	IntegrationPushResult,
	IntegrationTargetsResult,
} from "#types/integrations.ts";

export interface PushContent {
	targetId: string;
	title: string | null;
	/** Markdown. */
	markdown: string | null;
	/** Whether the message names where it comes from. */
	footer?: boolean;
}

/** How notes reach another service. Credentials are handed in each time and never kept; nothing throws. */
export interface PushAdapter {
	validate(credentials: object): Promise<IntegrationConnectResult>;
	listTargets(credentials: object): Promise<IntegrationTargetsResult>;
	push(credentials: object, content: PushContent): Promise<IntegrationPushResult>;
}
