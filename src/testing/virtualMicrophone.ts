import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { speak } from "./standInWhisper.ts";
import { type TestDesktop, until } from "./testDesktop.ts";

export interface VirtualMicrophone {
	/** Resolves once the sentence has been said. */
	say(sentence: string): Promise<void>;
	/** The same for somebody whom the computer's loudspeakers play, as in a call. */
	answer(sentence: string): Promise<void>;
	/** The sound server ends and begins anew, with the same devices. */
	restart(): Promise<void>;
	/** Until the sound server begins anew. */
	unplug(): Promise<unknown>;
	/** Whether any program listens. */
	isOpen(): Promise<boolean>;
}

/** A sound server of the desktop's own: what is played into its "room" comes out of the built-in microphone. */
export async function startMicrophone(desktop: TestDesktop): Promise<VirtualMicrophone> {
	const modules = [
		"module-native-protocol-unix auth-anonymous=1",
		"module-null-sink sink_name=speakers",
		"module-null-sink sink_name=room",
		`module-remap-source master=room.monitor source_name=microphone source_properties=device.description="Built-in\\ Microphone"`,
	];
	const loads = modules.flatMap((module) => ["-L", module]);
	const open = async () => {
		const options = ["-n", "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1"];
		const server = desktop.start("pulseaudio", ...options, ...loads);
		await until(async () => (await desktop.run("pactl", "list", "short", "sources")).includes("microphone"));
		await desktop.run("pactl", "set-default-sink", "speakers");
		await desktop.run("pactl", "set-default-source", "microphone");
		// Without a listener both make two seconds of silence in advance, and the first sound comes that much later.
		for (const device of ["room", "speakers"])
			desktop.start("parec", `--device=${device}.monitor`, "--latency-msec=20", "/dev/null");
		return server;
	};
	let server = await open();
	let sentences = 0;
	const play = async (device: string, sentence: string) => {
		const file = join(desktop.env.HOME, `sentence-${++sentences}.wav`);
		writeFileSync(file, speak(sentence));
		await desktop.run("paplay", `--device=${device}`, file);
	};
	return {
		say: (sentence) => play("room", sentence),
		answer: (sentence) => play("speakers", sentence),
		async restart() {
			server.kill();
			await once(server, "exit");
			server = await open();
		},
		unplug: () => desktop.run("pactl", "unload-module", "module-remap-source"),
		isOpen: async () =>
			/\tmicrophone\t.*RUNNING/.test(await desktop.run("pactl", "list", "short", "sources")),
	};
}
