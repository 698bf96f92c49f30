import { joinTexts } from "#utils/speech/joinTexts.ts";

export type TurnId = string | number;
interface Turn {
	text: string;
	isFinal: boolean;
	/** Milliseconds of the clock at which it was begun to be said. */
	startedAt?: number;
}

/** What was heard in one session, turn by turn. A service may correct a turn that it has called final. */
export class HeardTurns {
	private readonly turns = new Map<TurnId, Turn>();

	/** The place of words that come later. */
	expect(id: TurnId): void {
		if (!this.turns.has(id)) this.turns.set(id, { text: "", isFinal: false });
	}
	hear(id: TurnId, text: string, isFinal: boolean, startedAt?: number): Turn {
		const turn = { text, isFinal, startedAt: this.turns.get(id)?.startedAt ?? startedAt };
		this.turns.set(id, turn);
		return turn;
	}
	find(id: TurnId): Readonly<Turn> | undefined {
		return this.turns.get(id);
	}

	get finals(): string[] {
		return textsOf([...this.turns.values()].filter(({ isFinal }) => isFinal));
	}
	/** With the words that never became final. */
	get everything(): string {
		return joinTexts(textsOf([...this.turns.values()]));
	}
	get isAllFinal(): boolean {
		return [...this.turns.values()].every(({ isFinal }) => isFinal);
	}
}

const textsOf = (turns: Turn[]): string[] => turns.flatMap(({ text }) => text.trim() || []);
