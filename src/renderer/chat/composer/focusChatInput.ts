/** A window has one field for questions. */
export const focusChatInput = (): void =>
	document.querySelector<HTMLInputElement>("input[data-chat-input]")?.focus();
