/** The browser mixes both channels into one before a processor hears them: speech may be on the right one only. */
export const MONO_WORKLET_OPTIONS = {
	channelCount: 1,
	channelCountMode: "explicit",
	channelInterpretation: "speakers",
} as const;
