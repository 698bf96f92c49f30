const MENU_MODIFIERS = new Set(
	"control ctrl alt option shift super meta command cmd commandorcontrol cmdorctrl".split(" "),
);
/** Keys that a menu has no sign for. */
const UNDRAWN =
	/\bglobe\b|\bfn\b|mousebutton|right(control|ctrl|alt|option|shift|command|cmd|super|meta|win)/i;

/** Whether a hotkey can be drawn beside a menu entry: modifiers and one ordinary key. */
export function isMenuAccelerator(hotkey: string): boolean {
	if (!hotkey.includes("+") || UNDRAWN.test(hotkey)) return false;
	return hotkey.split("+").some((part) => !MENU_MODIFIERS.has(part.trim().toLowerCase()));
}
