import { expect, test } from "vitest";
import { feedBase, feedChannel, parseFeed, pickInstaller } from "./updateFeed.ts";

test.each([
	["production", "win32", "x64", "latest"],
	["staging", "linux", "x64", "latest-staging"],
	["development", "win32", "x64", "latest-development"],
	["production", "darwin", "arm64", "latest-arm64"],
	["staging", "darwin", "x64", "latest-staging-x64"],
] as const)("%s on %s %s reads %s", (channel, platform, architecture, expected) => {
	expect(feedChannel(channel, platform, architecture)).toBe(expected);
});

const releases = { owner: "maker", repository: "app" };
const ownReleases = "https://github.com/maker/app/releases/latest/download";
test.each([
	["the mirror", { R2_UPDATE_URL: "https://get.test/app//" }, "https://get.test/app"],
	["the mirror of the window build", { VITE_R2_UPDATE_URL: "https://get.test" }, "https://get.test"],
	["an unprotected mirror", { R2_UPDATE_URL: "http://get.test" }, ownReleases],
	["no mirror", {}, ownReleases],
	["another repository", { GH_UPDATE_REPO: "fork/../x" }, ownReleases.replace("/app/", "/fork%2F..%2Fx/")],
])("the feed lies at %s", (_case, env, expected) => {
	expect(feedBase(env, releases)).toBe(expected);
});
test("a build that nobody publishes asks nowhere", () => {
	expect(feedBase({}, { owner: "", repository: "app" })).toBeNull();
});

test.each([null, [], { version: "new" }])("%j describes no release", (feed) => {
	expect(() => parseFeed(feed)).toThrow("names no version");
});

const file = { url: "Corvalen-Setup.exe", size: 9, sha512: `${"a".repeat(86)}==` };
test.each([
	["complete", {}, "https://get.test/Corvalen-Setup.exe"],
	["no size", { size: undefined }, undefined],
	["no hash", { sha512: "abc" }, undefined],
	["for another system", { url: "Corvalen.AppImage" }, undefined],
	["from elsewhere", { url: "https://evil.test/a.exe" }, undefined],
])("an installer: %s", (_case, change, expected) => {
	const release = parseFeed({ version: "2.0.0", files: [null, { ...file, ...change }] });
	expect(pickInstaller(release, "https://get.test")?.url).toBe(expected);
});
