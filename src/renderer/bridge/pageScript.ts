import { contract } from "#bridge/appBridge.ts";
import { installBridge } from "./installBridge.ts";

/** The only script that runs in a window before the page's own. */
installBridge(Object.values(contract));
