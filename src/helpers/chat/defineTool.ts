import { z } from "zod";

/** What language models and other programs may call. Their arguments are checked by the schema that they are told of. */
export interface Tool<Context = void> {
	name: string;
	description: string;
	argsSchema: z.ZodType;
	/** Gets the checked arguments; a failure is thrown. */
	handler(args: unknown, context: Context): unknown;
}

export const defineTool = <Args, Context>(
	tool: Omit<Tool<Context>, "argsSchema" | "handler"> & {
		argsSchema: z.ZodType<Args>;
		handler(args: Args, context: Context): unknown;
	},
): Tool<Context> => tool;

export function toolInputSchema({ argsSchema }: Pick<Tool, "argsSchema">): Record<string, unknown> {
	const { $schema: _dialect, ...schema } = z.toJSONSchema(argsSchema);
	return schema;
}
