/** The account's cloud for windows. There is none yet: whatever is asked of it stays on this computer. */
const refuse = (_path: string, _body?: unknown): Promise<never> =>
	Promise.reject(new Error("Local-only mode active: Cloud requests are disabled"));

export const cloudGet = refuse;
export const cloudPost = refuse;
export const cloudUpdate = refuse;
export const cloudDelete = refuse;

/** How the cloud is asked; each answer has the form that its address promises. */
export type Cloud = Record<
	"cloudGet" | "cloudPost" | "cloudUpdate" | "cloudDelete",
	<Answer>(path: string, body?: unknown) => Promise<Answer>
>;
