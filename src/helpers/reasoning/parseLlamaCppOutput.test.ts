/*
 * Checks which lines and end marks are dropped from the program's output.
 */
import { expect, test } from "vitest";
import { parseLlamaCppOutput } from "./parseLlamaCppOutput.ts";

// The third case looks like diagnostics but isn't: "total time" doesn't start its line, and no
// "backend" follows "Using".
test.each([
	[
		"llama_model_load: ok\nmain: seed = 1\n\nHello.\n\nBye.<|im_end|>\n\n  eval time = 3 ms",
		"Hello.\n\nBye.",
	],
	["build: 4567\nUsing CUDA backend\n12 tokens read\nSaid so. [End of Text] </s>", "Said so."],
	["The total time was 3 hours.\nUsing a pen", "The total time was 3 hours.\nUsing a pen"],
	["", ""],
])("%j", (output, text) => {
	expect(parseLlamaCppOutput(output)).toBe(text);
});
