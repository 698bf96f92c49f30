/*
 * Shows the controls for choosing, such as lists, switches, check boxes and switchers, in their
 * different states next to each other. The component holds a small state for each kind of choice
 * and passes it down, so these controls really react. Others have a fixed value and a handler that
 * does nothing, which keeps a state such as focused or disabled in view whatever is clicked.
 */
import { Monitor, Moon, Sun } from "lucide-react";
import { useState } from "react";
import { Checkbox } from "#renderer/ui/Checkbox.tsx";
import { LanguageSelector } from "#renderer/ui/LanguageSelector.tsx";
import { SettingGroup, ToggleRow } from "#renderer/ui/Rows.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import { Group, Line } from "./Group.tsx";

/**
 * The value is the label in lower case, so "Turbo" becomes "turbo". The model chosen at the start
 * has to be one of these values.
 */
const speech = ["Tiny", "Small", "Turbo"].map((label) => ({ value: label.toLowerCase(), label }));

export function ChoicesPart() {
	const [language, setLanguage] = useState("auto");
	const [model, setModel] = useState("small");
	// Shared by the switches, the check boxes and the "Sounds" row, so they change together. The
	// ones named "Off" show the opposite: while this is true they are unchecked, and checking one
	// reports true, which is turned round and stores false.
	const [isOn, setIsOn] = useState(true);
	// The type names both values; from "tap" alone it would be inferred as any string, and no
	// longer be tied to the segments.
	const [mode, setMode] = useState<"tap" | "hold">("tap");
	const [theme, setTheme] = useState<"light" | "dark" | "auto">("auto");
	return (
		<>
			<Group title="Select and list">
				<Line>
					<LanguageSelector value={language} onChange={setLanguage} className="w-60" />
					<Select value={model} onChange={setModel} options={speech} className="w-44" />
				</Line>
			</Group>
			<Group title="Switch, check box, switcher">
				<Line>
					<Toggle checked={!isOn} onChange={(off) => setIsOn(!off)} aria-label="Off" />
					<Toggle checked={isOn} onChange={setIsOn} aria-label="On" />
					<Toggle checked={false} onChange={() => {}} className="is-focus" aria-label="Focus" />
					<Toggle checked={false} onChange={() => {}} disabled aria-label="Disabled, off" />
					<Toggle checked onChange={() => {}} disabled aria-label="Disabled, on" />
				</Line>
				<Line>
					<Checkbox checked={!isOn} onChange={(off) => setIsOn(!off)} aria-label="Off" />
					<Checkbox checked={isOn} onChange={setIsOn} aria-label="On" />
					<Checkbox checked onChange={() => {}} className="is-focus" aria-label="Focus" />
					<Checkbox checked={false} onChange={() => {}} disabled aria-label="Disabled" />
					<Checkbox checked={false} onChange={() => {}} isRound aria-label="Round, off" />
					<Checkbox checked onChange={() => {}} isRound aria-label="Round, on" />
				</Line>
				<Line>
					<Segmented
						label="Activation"
						size="md"
						value={mode}
						onChange={setMode}
						segments={[
							{ value: "tap", label: "Tap" },
							{ value: "hold", label: "Hold" },
						]}
					/>
					<Segmented
						label="Theme"
						value={theme}
						onChange={setTheme}
						segments={[
							{ value: "light", label: "Light", icon: Sun },
							{ value: "dark", label: "Dark", icon: Moon },
							{ value: "auto", label: "Auto", icon: Monitor },
						]}
					/>
				</Line>
			</Group>
			<Group title="Settings">
				<div>
					<SettingGroup title="Sound" description="What you hear while you dictate">
						<ToggleRow
							label="Sounds"
							description="Two tones when dictation starts and stops"
							checked={isOn}
							onChange={setIsOn}
						/>
						<ToggleRow label="Theme" checked={false} onChange={() => {}} />
					</SettingGroup>
				</div>
			</Group>
		</>
	);
}
