const BUILT_IN = ["built-in", "internal", "macbook", "integrated"];
const EXTERNAL = [
	"bluetooth",
	"airpods",
	"wireless",
	"usb",
	"external",
	"headset",
	"webcam",
	"iphone",
	"ipad",
];

/** Judged by the device's label, which is empty until the microphone was allowed once. */
export function isBuiltInMicrophone(label: string): boolean {
	const name = label.toLowerCase();
	const mentions = (word: string) => name.includes(word);
	if (BUILT_IN.some(mentions)) return true;
	return mentions("microphone") && !EXTERNAL.some(mentions);
}

/** "" in our settings. Browsers list it a second time, as a device of its own. */
export const isSystemDefault = (deviceId: string): boolean => deviceId === "" || deviceId === "default";
