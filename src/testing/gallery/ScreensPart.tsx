/*
 * Shows the larger building blocks of screens: tabs, comboboxes, a command list, progress, an
 * audio player, a long windowed list, fact cards and a wizard frame. Each group is a component
 * with its own state, so using one doesn't redraw the others. The sample data, including a sound
 * generated in memory, is built once when the module loads and is shared by all renders.
 */
import { Bold, Box, HardDrive, Italic, ListTodo, StickyNote } from "lucide-react";
import { useState } from "react";
import { ApiKeyInput } from "#renderer/catalogue/pickers/ApiKeyInput.tsx";
import { Button } from "#renderer/ui/Button.tsx";
import { Card, Facts, Grade } from "#renderer/ui/Card.tsx";
import { Combobox, MultiSelect } from "#renderer/ui/Combobox.tsx";
import { CommandList } from "#renderer/ui/CommandList.tsx";
import { Stepper, WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge, Dot } from "#renderer/ui/Marks.tsx";
import { Player } from "#renderer/ui/Player.tsx";
import type { SelectOption } from "#renderer/ui/Select.tsx";
import { Slider } from "#renderer/ui/Slider.tsx";
import { Tabs } from "#renderer/ui/Tabs.tsx";
import { ToolButton, Toolbar, ToolLine } from "#renderer/ui/Toolbar.tsx";
import { WindowedList } from "#renderer/ui/WindowedList.tsx";
import { WorkProgress } from "#renderer/ui/WorkProgress.tsx";
import { Group, Line } from "./Group.tsx";

/**
 * Value and label are the same text, so the names must be unique. The starting selections below
 * are taken from this very array, so they are the same objects as the options.
 */
const people = ["Ana", "Ben", "Clara", "Dmitri"].map((label) => ({ value: label, label }));
/**
 * Runs from "Sentence 1" to "Sentence 2400". The numbering makes each text unique, which the list
 * relies on because it uses the sentence itself as key.
 */
const sentences = Array.from({ length: 2400 }, (_, index) => `Sentence ${index + 1}`);
const nothing = () => {};

/**
 * Used both for the number of samples and for the player's duration, so the two can't drift apart.
 */
const TONE_SECONDS = 20;
/** Eight bits, 8000 times a second, very quiet. */
const tone = (() => {
	// With one channel of one byte per sample, the sample rate is also the byte rate, which is why
	// it is written twice in the header.
	const rate = 8000;
	// Eight-bit WAV samples are unsigned with silence at 128, so the wave swings by 2 around that
	// value. 20 × 8000 gives 160,000 samples. One period takes 2π × 4, about 25 samples, which
	// makes a tone of roughly 318 Hz.
	const samples = Uint8Array.from({ length: TONE_SECONDS * rate }, (_, at) => 128 + 2 * Math.sin(at / 4));
	// A plain PCM header is 44 bytes long, and the samples follow directly after it.
	const head = new DataView(new ArrayBuffer(44));
	const write = (at: number, text: string) => {
		// One byte per character, so the text must be ASCII, as the chunk names are.
		for (let index = 0; index < text.length; index++) head.setUint8(at + index, text.charCodeAt(index));
	};
	write(0, "RIFF");
	// Counts what follows this field: the 44 header bytes less the first 8, plus the samples, here
	// 160,036. The last argument makes each number little-endian, as RIFF demands; DataView would
	// otherwise write big-endian.
	head.setUint32(4, 36 + samples.length, true);
	// Two tags in one go: "WAVE" at 8 and "fmt " at 12. The closing space belongs to the second
	// tag.
	write(8, "WAVEfmt ");
	// Length of the format block, whose fields fill bytes 20 to 35.
	head.setUint32(16, 16, true);
	// Format 1 is uncompressed PCM.
	head.setUint16(20, 1, true);
	head.setUint16(22, 1, true);
	head.setUint32(24, rate, true);
	head.setUint32(28, rate, true);
	// Bytes per frame: one channel times one byte. It has to change along with the channel count
	// or the sample width.
	head.setUint16(32, 1, true);
	head.setUint16(34, 8, true);
	write(36, "data");
	// Bytes of sound alone, without the header: 160,000.
	head.setUint32(40, samples.length, true);
	return URL.createObjectURL(new Blob([head, samples], { type: "audio/wav" }));
})();

/** Parts that whole screens are put together of. */
export function ScreensPart() {
	// Returns two blocks without a wrapper, so that they become separate cells of the grid around
	// them.
	return (
		<>
			<div className="grid min-w-0 content-start gap-7 bg-surface px-8 pt-7 pb-8">
				<Choosing />
				<Working />
			</div>
			<div className="grid min-w-0 content-start gap-7 px-8 pt-7 pb-8">
				<Cards />
				<Frames />
			</div>
		</>
	);
}

function Choosing() {
	const [tab, setTab] = useState<"notes" | "summaries">("notes");
	const [person, setPerson] = useState<SelectOption | null>(people[0]!);
	const [several, setSeveral] = useState(people.slice(0, 2));
	const [apiKey, setApiKey] = useState("sk-0123456789abcdef");
	const [otherKey, setOtherKey] = useState("");
	const [isSearching, setIsSearching] = useState(false);
	const [query, setQuery] = useState("");
	// Ignores case on both sides: "GAR" finds "Garden plan". When nothing matches, the command
	// list gets no group at all, instead of a heading with nothing under it.
	const found = ["Window sizes", "Team call", "Garden plan"].filter((title) =>
		title.toLowerCase().includes(query.toLowerCase()),
	);
	return (
		<>
			<Group title="Tabs and toolbar">
				<Tabs
					label="Parts of the note"
					value={tab}
					onChange={setTab}
					tabs={[
						{
							value: "notes",
							label: "Notes",
							icon: StickyNote,
							content: (
								<Toolbar label="Text">
									<ToolButton icon={Bold} label="Bold" keys="Ctrl+B" aria-pressed />
									<ToolButton icon={Italic} label="Italic" keys="Ctrl+I" />
									<ToolLine />
									<ToolButton icon={ListTodo} label="Tasks" disabled />
								</Toolbar>
							),
						},
						{ value: "summaries", label: "Summaries", content: <p>No summaries yet</p> },
					]}
				/>
			</Group>
			<Group title="Combobox, several choices, secrets, command list">
				<Combobox label="Speaker" options={people} value={person} onChange={setPerson} />
				<MultiSelect label="People" options={people} values={several} onChange={setSeveral} />
				<div className="grid grid-cols-2 gap-2.5">
					<ApiKeyInput apiKey={apiKey} setApiKey={setApiKey} label="Stored" />
					<ApiKeyInput apiKey={otherKey} setApiKey={setOtherKey} label="None" />
				</div>
				<Line>
					<Button size="sm" onClick={() => setIsSearching(true)}>
						Commands
					</Button>
				</Line>
				<CommandList
					isOpen={isSearching}
					onClose={() => setIsSearching(false)}
					label="Search or ask…"
					query={query}
					onQuery={setQuery}
					groups={
						found.length === 0
							? []
							: [
									{
										title: "Home",
										items: found.map((title) => ({
											id: title,
											title,
											icon: StickyNote,
											detail: "Both measured inside the frame",
											end: "3h",
											// Resets only the query. Whether the list is open is
											// decided by isSearching, which this handler doesn't
											// touch.
											onChoose: () => setQuery(""),
										})),
									},
								]
					}
				/>
			</Group>
		</>
	);
}

function Working() {
	// 45 is one step of 15 above the minimum of 30, so the slider starts on a valid stop.
	const [seconds, setSeconds] = useState(45);
	// Only swaps between the paused and running look; the percentage is fixed at 45 either way.
	const [isPaused, setIsPaused] = useState(false);
	return (
		<>
			<Group title="Progress, slider, player">
				<WorkProgress
					title="Downloading small"
					detail="8.4 MB/s · 30 s"
					percent={45}
					isPaused={isPaused}
					onPause={() => setIsPaused(true)}
					onResume={() => setIsPaused(false)}
					onCancel={nothing}
				/>
				<Line className="flex-nowrap!">
					<Slider label="Chunk length" min={30} max={300} step={15} value={seconds} onChange={setSeconds} />
					<span className="num w-12 text-end text-sm">{seconds} s</span>
				</Line>
				<Player src={tone} duration={TONE_SECONDS} />
			</Group>
			<Group title="Long list: 2,400 rows, those in sight are drawn">
				<WindowedList
					label="Transcript"
					items={sentences}
					keyOf={(sentence) => sentence}
					rowHeight={28}
					current={1200}
					className="h-40 rounded-lg shadow-sm"
				>
					{(sentence) => <p className="px-3 py-1 font-page">{sentence}</p>}
				</WindowedList>
			</Group>
		</>
	);
}

function Cards() {
	// A single name, so choosing one card releases the other. The chosen card gets the primary dot
	// and the Active badge. The quality grade comes from the position: "small" at 0 gets 2 of 4
	// and "Good", "turbo" at 1 gets 3 of 4 and "Strong".
	const [chosen, setChosen] = useState("turbo");
	return (
		<Group title="Cards with facts">
			<div className="grid grid-cols-2 gap-2">
				{["small", "turbo"].map((name, index) => (
					<Card
						key={name}
						title={name}
						before={
							<>
								<Dot tone={chosen === name ? "primary" : "success"} />
								<Icon of={Box} />
							</>
						}
						isChosen={chosen === name}
						onChoose={() => setChosen(name)}
						footer={
							<>
								{chosen === name && <Badge tone="success">Active</Badge>}
								<Button size="sm" className="ms-auto">
									Delete
								</Button>
							</>
						}
					>
						<Facts
							facts={[
								{
									label: "Quality",
									value: (
										<>
											<Grade value={index + 2} of={4} /> {index ? "Strong" : "Good"}
										</>
									),
								},
								{
									label: "Load",
									value: (
										<>
											<Grade kind="dots" value={1} of={3} className="text-success" /> Fits
										</>
									),
								},
								{
									label: "Size",
									value: (
										<>
											<Icon of={HardDrive} size="sm" /> 466 MB
										</>
									),
								},
							]}
						/>
					</Card>
				))}
			</div>
		</Group>
	);
}

function Frames() {
	// Counts from 0, so the wizard opens on its middle step, "Choose a setup", where both Back and
	// Next can be used.
	const [step, setStep] = useState(1);
	// Next is disabled at step 2, the last index of these three. Adding or removing a title means
	// changing that number too, because the disabled buttons are what keeps steps[step] within the
	// array.
	const steps = ["Welcome", "Choose a setup", "Try it"];
	return (
		<Group title="A step of a wizard">
			<WizardFrame
				className="h-80 overflow-hidden rounded-lg shadow-sm"
				title={steps[step]!}
				description="Everything runs on this machine."
				steps={<Stepper label="Steps" steps={steps.map((title) => ({ title }))} current={step} />}
				back={
					<Button disabled={step === 0} onClick={() => setStep(step - 1)}>
						Back
					</Button>
				}
				next={
					<Button look="primary" disabled={step === 2} onClick={() => setStep(step + 1)}>
						Next
					</Button>
				}
			>
				<p>Only this part scrolls.</p>
			</WizardFrame>
		</Group>
	);
}
