/** Of the open note in its list, from where letters go to the text. */
export const OPEN_ROW = ".side .item-cover[aria-current]";

/** In its line, or a part of that. The main process asks, so that dictated words don't stick to typed ones. */
export function textBeforeCaret(): string {
	const { activeElement: field } = document;
	if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)
		return field.value.slice(0, field.selectionStart ?? 0);
	// After a start, or a click on a note in the list, words go on at the end of its text
	if (field?.matches(`body, .page, ${OPEN_ROW}`))
		return document.querySelector(".ProseMirror")?.lastElementChild?.textContent ?? "";
	const selection = getSelection();
	const isEditable = field instanceof HTMLElement && field.isContentEditable;
	if (!isEditable || !selection?.rangeCount) return "";
	const { startContainer: place, startOffset: offset } = selection.getRangeAt(0);
	if (place instanceof Text) return place.data.slice(0, offset);
	return place.childNodes[offset - 1]?.textContent ?? "";
}
