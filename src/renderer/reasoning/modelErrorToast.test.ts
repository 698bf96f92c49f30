// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { buildModelErrorMessage, buildModelErrorToast } from "./modelErrorToast.tsx";

// Status 401 counts as fixable in the setup, hence the longer duration and the button.
test("a rejected key says what failed and leads to the setup, a time-out doesn't", () => {
	const rejected = { status: 401, message: "Bad key" };
	expect(buildModelErrorToast(rejected, "text", { context: "Dictation failed" })).toMatchObject({
		title: "Dictation failed: The provider rejected your API key. Check it, or pick another model.",
		detail: "Bad key",
		duration: 10_000,
		action: { type: expect.any(Function) as unknown },
	});
	// The one-line form has no button, so it names the place in the settings and quotes the
	// provider instead.
	expect(buildModelErrorMessage(rejected)).toBe(
		"The provider rejected your API key. Check it, or pick another model. Change it in Settings → Model Selection. Provider said: “Bad key”",
	);
	const late = { message: "Request timed out after 30s" };
	// Action is false and not undefined, because it comes from canFixInSetup && the button.
	expect(buildModelErrorToast(late, "text")).toMatchObject({ duration: 6000, action: false });
	// A cancelled request gets no guidance, and so no toast.
	expect(buildModelErrorToast({ message: "Cancelled" }, "text")).toBeNull();
});

test("an address that no request may go to leads to the setup", () => {
	const message = "No server address is set for this model.";
	const refused = buildModelErrorToast({ code: "noAddress", status: 400, message }, "text");
	// The message equals the advice, so the detail is dropped instead of saying the same twice.
	expect(refused).toMatchObject({
		title: message,
		detail: undefined,
		action: { type: expect.any(Function) },
	});
});
