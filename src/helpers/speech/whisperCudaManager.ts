/** The build of whisper's server for NVIDIA cards can't be downloaded yet. */
export class WhisperCudaManager {
	isDownloaded(): boolean {
		return false;
	}
}
