const OPENING =
	/(?<!\p{L})(?:here(?:['’]s| is| are)|below (?:is|are)|hier (?:ist|sind|folgt)|voici|aquí|ecco|aqui|segue|вот)(?!\p{L})|以下|こちら/iu;

/** Whether a line only says that a model's answer follows. */
export const isIntroduction = (line: string): boolean => OPENING.test(line);
