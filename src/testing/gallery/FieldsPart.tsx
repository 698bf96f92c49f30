/*
 * Shows buttons, icon buttons and text fields in their sizes and states on one page. The first
 * group is built from a table, one line for each look with the same five states; the rest is
 * written out. Hover and focus are given as class names, so they are requested without a pointer
 * or keyboard. Most inputs keep their own text, and only the two search fields run through the
 * component's state.
 */
import { Bold, ChevronDown, Coffee, Plus, Redo2, Share2, Square, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button, LinkButton, SplitButton } from "#renderer/ui/Button.tsx";
import { Field, Input, SearchField } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Textarea } from "#renderer/ui/Textarea.tsx";
import { Group, Line } from "./Group.tsx";

/**
 * Each pair is a look and the text of its first button. The look is also the React key of its
 * line, so it may appear only once. `as const` keeps the looks as literal types; as plain strings
 * they would not be tied to the values a button accepts.
 */
const looks = [
	["plain", "Cancel"],
	["primary", "Save"],
	["danger", "Delete"],
	["quiet", "Skip"],
] as const;

export function FieldsPart() {
	// Starts with text, so that the filled search field can be seen beside the empty one.
	const [query, setQuery] = useState("window");
	// Separate from `query`, or typing in one search field would change the other as well.
	const [empty, setEmpty] = useState("");
	return (
		<>
			<Group title="Buttons">
				{looks.map(([look, text]) => (
					<Line key={look}>
						<Button look={look}>{text}</Button>
						<Button look={look} className="is-hover">
							Pointer
						</Button>
						<Button look={look} className="is-focus">
							Focus
						</Button>
						<Button look={look} disabled>
							Off
						</Button>
						<Button look={look} isBusy>
							Saving
						</Button>
					</Line>
				))}
			</Group>
			<Group title="Sizes, split and icon buttons">
				<Line>
					<Button size="sm">28</Button>
					<Button>32</Button>
					<Button size="lg">40</Button>
					<SplitButton>
						<Button size="sm" icon={Coffee}>
							Brew
						</Button>
						<Button size="sm" aria-label="Choose an analysis">
							<Icon of={ChevronDown} size="sm" />
						</Button>
					</SplitButton>
					<Button look="stop" size="sm" icon={Square} isIconSolid>
						Stop
					</Button>
					<LinkButton>Reset to F8</LinkButton>
				</Line>
				<Line>
					<IconButton label="Export" icon={Share2} />
					<IconButton label="Export" icon={Share2} className="is-hover" />
					<IconButton label="Export" icon={Share2} className="is-focus" />
					<IconButton label="Bold" icon={Bold} aria-pressed />
					<IconButton label="Redo" icon={Redo2} disabled />
					<IconButton label="Delete" icon={Trash2} look="quiet-danger" />
					<IconButton label="New" icon={Plus} look="plain" />
					<IconButton label="New" icon={Plus} look="plain" size="md" />
				</Line>
			</Group>
			<Group title="Fields">
				<div className="grid grid-cols-2 items-start gap-2.5">
					<Field label="Workspace name">
						{(control) => <Input {...control} placeholder="Workspace name" />}
					</Field>
					<Field label="Pointer">
						{(control) => <Input {...control} defaultValue="Home" className="is-hover" />}
					</Field>
					<Field label="Focus">
						{(control) => <Input {...control} defaultValue="Home" className="is-focus" />}
					</Field>
					<Field label="Off">{(control) => <Input {...control} defaultValue="Home" disabled />}</Field>
					<Field label="Endpoint URL" error="The address must begin with http:// or https://">
						{(control) => <Input {...control} defaultValue="htp://localhost" />}
					</Field>
					<Field label="Chunk duration (seconds)" hint="Between 30 and 300.">
						{(control) => <Input {...control} defaultValue="30" inputMode="numeric" />}
					</Field>
					<SearchField value={empty} onChange={setEmpty} placeholder="Search notes" />
					<SearchField value={query} onChange={setQuery} placeholder="Search notes" className="is-focus" />
				</div>
				<Textarea aria-label="Text" placeholder="Several lines" rows={3} />
			</Group>
		</>
	);
}
