export interface RemembersModels {
	/** The model last chosen of each provider: an arrow key too many costs nothing. */
	remembered: Map<string, string>;
}
