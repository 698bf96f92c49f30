/**
 * What the computer plays: 16-bit PCM, mono, 24,000 samples a second, silence included, in whole samples.
 * One helper program serves all listeners and ends with the last of them.
 */
export interface SystemAudio {
	/**
	 * Resolves once sound comes or can't come: `armed` is false where a window must capture it, the user said no, or the
	 * token has left meanwhile. Rejects if the helper can't start. `onLost` is the last that the token hears.
	 */
	listen(
		token: string,
		onChunk: (pcm: Buffer) => void,
		onLost: (error: Error) => void,
	): Promise<{ armed: boolean }>;
	/** Also ends a `listen` that still waits. Nothing is heard after it resolved. */
	leave(token: string): Promise<void>;
}
