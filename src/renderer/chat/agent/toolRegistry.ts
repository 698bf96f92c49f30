import type { ToolDescription } from "#utils/chat/harnessBudget.ts";
import type { ToolArgs } from "#utils/chat/toolArgs.ts";

/** `displayText` is for the user. */
export type WindowToolResult =
	{ success: true; data?: unknown; displayText: string } | { success: false; displayText: string };
/** A tool that acts through the bridge. It never fails: what went wrong is its answer. */
export interface WindowTool extends ToolDescription {
	readOnly: boolean;
	execute(args: ToolArgs): Promise<WindowToolResult>;
}

/** In order of registration. The same name again replaces the earlier tool. */
export class ToolRegistry {
	private readonly tools = new Map<string, WindowTool>();

	register(tool: WindowTool): void {
		this.tools.set(tool.name, tool);
	}
	get(name: string): WindowTool | undefined {
		return this.tools.get(name);
	}
}
