import { bringsWords } from "#renderer/ui/keptKeys.ts";

/** A window has one field for questions. */
export const findChatInput = () => document.querySelector<HTMLInputElement>("input[data-chat-input]");
export const focusChatInput = (): void => findChatInput()?.focus();

/** Neither menus, which lie elsewhere in the page, nor fields. Whoever has attached a note asks about it. */
const WITHOUT_LETTERS = ":is(.side, .chat, .chat-window, .attach-picker) :not(input, textarea), body";
const OPEN_DIALOG = ".layer-dialog[data-open]";
/**
 * Letters and dictated words, which are pasted, are for the next question: beside the list of chats, and also when a card
 * has just taken the keyboard. A blank presses a button.
 */
export function passWordsToChat(event: KeyboardEvent): void {
	if (!bringsWords(event)) return;
	if ((event.target as Element).matches(WITHOUT_LETTERS) && !document.querySelector(OPEN_DIALOG))
		focusChatInput();
}
