/**
 * A prompt in the form that a local model was taught. All in one pass: what people write may itself contain "{user}".
 * Only the first place of each kind is filled.
 */
export function formatPrompt(template: string, text: string, systemPrompt: string): string {
	const open = new Map([
		["{system}", systemPrompt],
		["{user}", text],
	]);
	return template.replaceAll(/\{(?:system|user)\}/g, (place) => {
		const value = open.get(place) ?? place;
		open.delete(place);
		return value;
	});
}
