/** What the computer plays, where the system gives it only along with the screen. Nothing of the screen is kept. */
export async function captureDisplayAudio(): Promise<MediaStream> {
	const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true });
	const hasSound = stream.getAudioTracks().length > 0;
	for (const track of hasSound ? stream.getVideoTracks() : stream.getTracks()) track.stop();
	if (!hasSound) throw new Error("No system-audio track was returned.");
	return stream;
}
