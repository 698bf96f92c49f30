/** An entry of the storage that all windows share: whoever sees it change starts anew. */
const LEFT_AT = "accountLeftAt";

/** They still know the old settings, and would write them back. */
export function startWindowsAnew(): void {
	localStorage.setItem(LEFT_AT, String(Date.now()));
	location.reload();
}
export function followLeaving(): void {
	addEventListener("storage", ({ key, newValue }) => {
		if (key === LEFT_AT && newValue) location.reload();
	});
}
