import type { diagnostics } from "#bridge/contract/diagnostics.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { MediaPlayer } from "#helpers/insertion/media/mediaPlayer.ts";

export const mediaHandlers = ({ mediaPlayer }: { mediaPlayer: MediaPlayer }) =>
	({
		pauseMediaPlayback: () => mediaPlayer.pauseMedia(),
		resumeMediaPlayback: () => mediaPlayer.resumeMedia(),
		toggleMediaPlayback: () => mediaPlayer.toggleMedia(),
	}) satisfies Partial<HandlersOf<typeof diagnostics>>;
