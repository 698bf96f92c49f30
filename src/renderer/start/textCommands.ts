/** Each with its key. */
export const TEXT_KEYS = { cut: "X", copy: "C", paste: "V", selectAll: "A" };
export type TextCommand = keyof typeof TEXT_KEYS;

const FIELDS = "textarea, input:not([type=button], [type=checkbox], [type=radio], [type=range])";

/** What can be done with the text at this place; nothing where there is none. */
export function findTextCommands(target: Element): TextCommand[] {
	const field = target.closest<HTMLInputElement | HTMLTextAreaElement>(FIELDS);
	if (field) {
		const isSelected = field.selectionStart !== field.selectionEnd && field.type !== "password";
		return listCommands(isSelected, !field.readOnly && !field.disabled);
	}
	const selection = getSelection();
	const isSelected = selection !== null && !selection.isCollapsed && selection.containsNode(target, true);
	const isEditable = target instanceof HTMLElement && target.isContentEditable;
	if (isEditable) return listCommands(isSelected, true);
	return isSelected ? ["copy"] : [];
}

function listCommands(isSelected: boolean, canEdit: boolean): TextCommand[] {
	const wanted: Record<TextCommand, boolean> = {
		cut: isSelected && canEdit,
		copy: isSelected,
		paste: canEdit,
		selectAll: true,
	};
	return (Object.keys(wanted) as TextCommand[]).filter((command) => wanted[command]);
}

/** In the field that has the focus. */
export async function runTextCommand(command: TextCommand): Promise<void> {
	if (command === "paste") await paste();
	else document.execCommand(command);
}

/** Browsers paste only for keys. An editor takes the event as if it came from one, plain fields take the text. */
async function paste(): Promise<void> {
	const clipboardData = new DataTransfer();
	for (const item of await navigator.clipboard.read()) {
		for (const type of item.types.filter((name) => name.startsWith("text/"))) {
			clipboardData.setData(type, await (await item.getType(type)).text());
		}
	}
	const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
	const isTaken = !document.activeElement?.dispatchEvent(event);
	if (!isTaken) document.execCommand("insertText", false, clipboardData.getData("text/plain"));
}
