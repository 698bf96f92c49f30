import type { Managers } from "./managers.ts";
import type { Recipe, Surroundings } from "./recipe.ts";

export interface Beginning extends Surroundings {
	/** Complete once the application has started. Events can come earlier, so that they look into `slots`. */
	made: Managers;
	slots: Partial<Managers>;
}
export interface Start extends Beginning {
	managers: Recipe<Managers>;
}
