/*
 * Runs MediaPlayer against a real session bus, on which two fake players answer. One says that it
 * plays and the other that it is paused, and both write down the commands they hear, so the test
 * sees who was reached and in what order.
 */
import { Message, type MessageBus, sessionBus, Variant } from "@jellybrick/dbus-next";
import { expect, test } from "vitest";
import { createRunTool } from "#shell/processes/runTool.ts";
import { startDesktop } from "#testing/testDesktop.ts";
import { MediaPlayer } from "./mediaPlayer.ts";

/** Plays nothing, but speaks like a player. */
async function startPlayer(bus: MessageBus, name: string, status: "Playing" | "Paused") {
	const player = { status, heard: [] as string[] };
	bus.addMethodHandler((message) => {
		const { member, interface: of } = message;
		if (member === "Get") {
			bus.send(Message.newMethodReturn(message, "v", [new Variant("s", player.status)]));
		} else if (of === "org.mpris.MediaPlayer2.Player") {
			player.heard.push(member);
			player.status = member === "Pause" ? "Paused" : "Playing";
			bus.send(Message.newMethodReturn(message, "", []));
		} else return false;
		return true;
	});
	await bus.requestName(`org.mpris.MediaPlayer2.${name}`, 0);
	return player;
}

test("what plays is held, and goes on; what was silent stays so", async () => {
	const { env, end } = await startDesktop({ hasCompositor: false });
	const connect = () => sessionBus({ busAddress: env.DBUS_SESSION_BUS_ADDRESS });
	// Each player has a connection of its own, because a handler doesn't look at the name that a
	// call was meant for.
	const buses = [connect(), connect()] as const;
	const music = await startPlayer(buses[0], "music.instance-7", "Playing");
	const film = await startPlayer(buses[1], "film", "Paused");
	const media = new MediaPlayer({ appPath: "/nowhere", resourcesPath: null }, { run: createRunTool(env) });

	// All three start at once. The answers come out like this only because MediaPlayer runs them
	// in order.
	expect(await Promise.all([media.pauseMedia(), media.resumeMedia(), media.resumeMedia()])).toEqual([
		true,
		true,
		false,
	]);
	// The calls don't ask for a printed reply, so the last may arrive after the resume has
	// answered.
	await expect.poll(() => music.heard).toEqual(["Pause", "Play"]);
	music.status = "Paused";
	expect([await media.pauseMedia(), await media.resumeMedia()]).toEqual([false, false]);
	expect([music.heard, film.heard]).toEqual([["Pause", "Play"], []]);

	for (const bus of buses) bus.disconnect();
	await end();
});
