import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type TestDesktop, until } from "./testDesktop.ts";

/** Other than the windows of `wish`, this one describes itself to accessibility programs. */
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
gtk("container_add", window, gtk("text_view_new"))
gtk("widget_show_all", window)
gtk("main")
`;

/** Another program of the user, with a text field that has the keyboard. Answers how it is closed. */
export async function openGtkWindow(desktop: TestDesktop, title: string): Promise<() => void> {
	const script = join(desktop.env.HOME, `${title}.py`);
	writeFileSync(script, SCRIPT);
	const program = desktop.start("python3", script, title);
	await until(
		async () => (await desktop.run("xdotool", "getactivewindow", "getwindowname")) === title,
		title,
	);
	return () => program.kill();
}
