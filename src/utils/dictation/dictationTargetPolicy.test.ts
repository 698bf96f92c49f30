import { expect, test } from "vitest";
import {
	shouldNavigateToTarget,
	shouldRetargetDictation,
	type TargetPolicyInput,
} from "./dictationTargetPolicy.ts";

const browsing: TargetPolicyInput = {
	destination: "note",
	isPinned: false,
	isCapturing: false,
	currentTargetId: 1,
	candidateId: 2,
	source: "browse",
};

test.each<[string, Partial<TargetPolicyInput>, moves: boolean, opens: boolean]>([
	["opening another note", {}, true, false],
	["opening the target itself", { candidateId: 1 }, false, false],
	["a pinned target", { isPinned: true }, false, false],
	["while words are recorded", { isCapturing: true }, false, false],
	["while words are recorded for a deleted note", { isCapturing: true, currentTargetId: null }, true, false],
	["chosen by the user, though pinned", { isPinned: true, source: "explicit" }, true, true],
	["changed in another window", { source: "remote" }, true, false],
	["pasting", { destination: "paste", source: "explicit" }, false, false],
	["cleared by the user", { candidateId: null, source: "explicit" }, true, false],
])("%s", (_case, change, moves, opens) => {
	const input = { ...browsing, ...change };
	expect([shouldRetargetDictation(input), shouldNavigateToTarget(input)]).toEqual([moves, opens]);
});
