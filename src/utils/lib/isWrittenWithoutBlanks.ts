/** Chinese, Japanese and their like don't part words by blanks. Their punctuation belongs to several scripts, or to none. */
export const isWrittenWithoutBlanks = (text: string): boolean =>
	/[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}\u{FF01}-\u{FF60}]/u.test(
		text,
	);
