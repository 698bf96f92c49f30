/** Addresses of those who publish this build. An empty one is a thing that the build doesn't have. */
export interface BuildSettings {
	/** The hosted service that accounts sign in to, and its public key. */
	authUrl: string;
	authKey: string;
	/** Where people can read about the application. */
	productUrl: string;
	termsUrl: string;
	privacyUrl: string;
	docsUrl: string;
	communityUrl: string;
	issuesUrl: string;
	supportEmail: string;
}
