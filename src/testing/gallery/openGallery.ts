import type { TestApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";
import { buildGallery } from "./buildGallery.ts";

/** Shows a page of parts in a window of the application. Answers how to run code in it. */
export async function openGallery(app: TestApp, query = "") {
	const url = `https://app.invalid/${await buildGallery()}${query}`;
	// It takes the focus when it opens.
	await until(() => app.page("controlPanelWindow", "document.querySelector('.statusbar') !== null"));
	await app.main(async ({ shell }, address) => {
		const window = shell.windows.create({ width: 1200, height: 900 });
		window.show();
		await window.page.load(address);
	}, url);
	const page = <T>(expression: string): Promise<T> =>
		app.main(
			({ shell }, address, code) =>
				shell.windows
					.all()
					.find((one) => one.page.url === address)
					?.page.run(code),
			url,
			expression,
		) as Promise<T>;
	await until(async () => {
		await app.main(
			({ shell }, address) =>
				shell.windows
					.all()
					.find((one) => one.page.url === address)
					?.focus(),
			url,
		);
		return page("document.querySelector('main') !== null && document.hasFocus()");
	});
	const close = () =>
		app.main(
			({ shell }, address) =>
				shell.windows
					.all()
					.find((one) => one.page.url === address)
					?.destroy(),
			url,
		);
	return { page, close };
}
