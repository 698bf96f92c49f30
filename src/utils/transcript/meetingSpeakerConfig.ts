const DEFAULT_EXPECTED_SPEAKER_COUNT = 2;
const MAX_SPEAKER_COUNT = 8;

/** How the running recording tells its speakers apart. */
export interface MeetingSpeakerConfig {
	enabled: boolean;
	/** The owner included. */
	expectedCount: number;
}

export const readMeetingSpeakerConfig = (sent: Partial<MeetingSpeakerConfig>): MeetingSpeakerConfig => {
	const count = Number(sent.expectedCount) || DEFAULT_EXPECTED_SPEAKER_COUNT;
	return {
		enabled: sent.enabled !== false, // only a clear no switches it off
		expectedCount: Math.min(MAX_SPEAKER_COUNT, Math.max(1, count)),
	};
};
