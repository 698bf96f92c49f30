import { CloudSpeech } from "#helpers/speech/cloud/cloudSpeech.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { silentLog } from "./silentLog.ts";
import { storedKeys } from "./storedKeys.ts";

interface Access {
	/** The cloud's address and the account's token; none: there is no cloud, and nobody is signed in. */
	url?: string;
	token?: string | null;
	/** By the getter's name. */
	keys?: Parameters<typeof storedKeys>[0];
}

/** What the main process needs to reach speech services: all of it real, but for address, token and keys. */
export function speechServices({ url = "", token = null, keys = {} }: Access = {}) {
	const app = { version: "1.0.0", appPath: "/opt/corvalen", packaged: false, resourcesPath: null };
	const ffmpeg = new FFmpegUtils(app, silentLog);
	const cloudSpeech = new CloudSpeech({ app, ffmpeg, tokenStore: { get: () => token }, getUrl: () => url });
	const databaseManager = { getKeptSettings: () => KEPT_SETTINGS };
	return { ffmpeg, cloudSpeech, environmentManager: storedKeys(keys), databaseManager };
}
