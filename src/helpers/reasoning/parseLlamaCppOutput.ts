/** What the command-line program says of itself. */
const DIAGNOSTIC_PATTERNS = [
	/^(llama_|ggml_|log_|main:|sampling:|generate:|system_info:|n_threads)/i,
	/^(load|sample|prompt eval|eval|total) time\s*=/i,
	/^log start$/i,
	/^build: \d/i,
	/^using .* backend/i,
	/^\d+\s+tokens?\s/i,
];
const END_TOKEN_PATTERNS = [/<\|im_end\|>$/, /<\|end\|>$/, /<\/s>$/, /\[end of text\]$/i];

/** The generated text alone, out of everything that `llama-cli` prints. */
export function parseLlamaCppOutput(output: string): string {
	const isSaid = (line: string) => !DIAGNOSTIC_PATTERNS.some((pattern) => pattern.test(line.trim()));
	const text = output.split("\n").filter(isSaid).join("\n").trim();
	return END_TOKEN_PATTERNS.reduce((rest, ending) => rest.replace(ending, "").trim(), text);
}
