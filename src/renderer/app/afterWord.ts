let isComposing = false;
addEventListener("compositionstart", () => (isComposing = true), true);
addEventListener("compositionend", () => (isComposing = false), true);

/**
 * Resolves once no input method is making a word. The main process asks before it pastes dictated words: they would have the
 * typed one written twice, or never come.
 */
export const afterWord = (): Promise<void> =>
	new Promise((resolve) => {
		if (isComposing) addEventListener("compositionend", () => resolve(), { once: true, capture: true });
		else resolve();
	});
