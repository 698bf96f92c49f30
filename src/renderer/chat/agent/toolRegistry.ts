import type { ToolDescription } from "#utils/chat/harnessBudget.ts";
import type { ToolArgs } from "#utils/chat/toolArgs.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** `displayText` is for the user. */
export type WindowToolResult =
	{ success: true; data?: unknown; displayText: string } | { success: false; displayText: string };
/** A tool that acts through the bridge. It never fails: what went wrong is its answer. */
export interface WindowTool extends ToolDescription {
	readOnly: boolean;
	execute(args: ToolArgs): Promise<WindowToolResult>;
}

export const fail = (displayText: string): WindowToolResult => ({ success: false, displayText });
export const text = (description: string) => ({ type: "string", description });
export const number = (description: string) => ({ type: "number", description });

interface ToolDefinition extends Pick<WindowTool, "name" | "description" | "readOnly"> {
	properties?: Record<string, object>;
	required?: string[];
	/** Stands before the reason when something is thrown. */
	failure: string;
	run: WindowTool["execute"];
}
export function defineWindowTool(definition: ToolDefinition): WindowTool {
	const { properties = {}, required = [], failure, run, ...about } = definition;
	return {
		...about,
		parameters: { type: "object", properties, required, additionalProperties: false },
		execute: (args) => run(args).catch((error: unknown) => fail(`${failure}: ${errorMessage(error)}`)),
	};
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
	getAll(): WindowTool[] {
		return [...this.tools.values()];
	}
	/** For a client that runs tools itself. */
	toClientToolMap() {
		const entries = this.getAll().map(({ name, description, parameters, execute }) => {
			const run = async (args: ToolArgs) => {
				const result = await execute(args);
				return result.success ? result.data : { error: result.displayText };
			};
			return [name, { description, inputSchema: parameters, execute: run }] as const;
		});
		return Object.fromEntries(entries);
	}
}
