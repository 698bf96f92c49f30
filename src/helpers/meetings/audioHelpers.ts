/** The helper programs that capture what the computer plays. None is part of this build, so that nothing runs. */
class AudioHelper {
	async stop(): Promise<void> {}
}
export class AudioTapManager extends AudioHelper {}
export class LinuxPortalAudioManager extends AudioHelper {}
export class MeetingAecManager extends AudioHelper {}
