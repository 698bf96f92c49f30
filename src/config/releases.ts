/**
 * Where releases come from when the environment names no update mirror. The publisher is whom the
 * signature of an installer must name.
 */
export const RELEASES = {
	/** Empty in builds that nobody publishes: they ask nowhere for updates. */
	owner: "",
	repository: "corvalen",
	publisher: "Orvasi",
	/** For the commands of the install guide. Set it when the mirror has its address: this name can't exist. */
	mirror: "https://downloads.corvalen.invalid",
} as const;
