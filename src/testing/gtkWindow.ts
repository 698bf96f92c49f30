import type { ChildProcess } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type TestDesktop, until } from "./testDesktop.ts";

/**
 * Other than the windows of `wish`, this one describes itself to accessibility programs. The list above its field is so
 * long that it stands still for whoever asks for all of it.
 */
const SCRIPT = `
import ctypes, sys
library = ctypes.CDLL("libgtk-3.so.0")
def gtk(name, *arguments):
	function = getattr(library, "gtk_" + name)
	function.restype = ctypes.c_void_p
	return ctypes.c_void_p(function(*arguments))
gtk("init", None, None)
window = gtk("window_new", 0)
gtk("window_set_title", window, sys.argv[1].encode())
gtk("window_set_default_size", window, 600, 300)
rows = gtk("list_store_newv", 1, ctypes.byref(ctypes.c_size_t(24))) # of numbers
row = ctypes.create_string_buffer(64)
for _ in range(100_000):
	gtk("list_store_append", rows, row)
column = gtk("tree_view_column_new")
gtk("tree_view_column_pack_start", column, gtk("cell_renderer_text_new"), 1)
view = gtk("tree_view_new_with_model", rows)
gtk("tree_view_append_column", view, column)
scroll = gtk("scrolled_window_new", None, None)
gtk("container_add", scroll, view)
panes = gtk("paned_new", 1)
gtk("paned_add1", panes, scroll)
gtk("paned_set_position", panes, 100)
text = gtk("text_view_new")
fields = gtk("box_new", 1, 0)
gtk("box_pack_start", fields, text, 1, 1, 0)
gtk("box_pack_start", fields, gtk("entry_new"), 0, 0, 0)
gtk("paned_add2", panes, fields)
gtk("container_add", window, panes)
gtk("widget_grab_focus", text)
gtk("widget_show_all", window)
gtk("main")
`;

/** Another program of the user, with a text field that has the keyboard. */
export async function openGtkWindow(desktop: TestDesktop, title: string): Promise<ChildProcess> {
	const script = join(desktop.env.HOME, `${title}.py`);
	writeFileSync(script, SCRIPT);
	const program = desktop.start("python3", script, title);
	await until(
		async () => (await desktop.run("xdotool", "getactivewindow", "getwindowname")) === title,
		title,
	);
	return program;
}
