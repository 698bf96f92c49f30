/*
 * Shows the floating pieces of the interface, menus, a popover, tooltips, dialogs and toasts,
 * together with two banner strips. One state value decides which of the three dialogs is open:
 * buttons and a menu entry set it, and each dialog compares it with its own name and resets it
 * through the shared close handler. Toasts take another path, since each button calls the toast
 * function directly and nothing about them is kept here. The entries and confirmations act on no
 * real data.
 */
import { Folder, FolderInput, FolderOpen, Trash2, TriangleAlert, Unlink, Zap } from "lucide-react";
import { useState } from "react";
import { Button } from "#renderer/ui/Button.tsx";
import { AlertDialog, ConfirmDialog, Dialog } from "#renderer/ui/Dialog.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { LanguageSelector } from "#renderer/ui/LanguageSelector.tsx";
import { Menu, MenuItem, MenuLabel, MenuLine, SubMenu } from "#renderer/ui/Menu.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { Group, Line } from "./Group.tsx";

/**
 * One value for three dialogs instead of three booleans, so two of them can't be open at once.
 * Null means that none is open. A new dialog needs its own name here, a control that sets it and a
 * comparison in its open prop.
 */
type Open = "dialog" | "confirm" | "alert" | null;
/**
 * Fills the required handlers of samples that have nothing to carry out, such as the menu entries
 * and the confirm step.
 */
const nothing = () => {};

export function FloatingPart() {
	// Choosing Delete in the menu and pressing the Question button both set "confirm", so they
	// lead to the same ConfirmDialog. Example: after "confirm", the test against "dialog" is
	// false, the one against "confirm" is true and the one against "alert" is false.
	const [open, setOpen] = useState<Open>(null);
	// Held here and not inside the dialog, so a language picked once is still selected when the
	// dialog is closed and opened again.
	const [language, setLanguage] = useState("de");
	const { toast } = useToast();
	// Shared by the three dialogs and by both footer buttons of the first one. Create closes just
	// as Cancel does and stores nothing.
	const close = () => setOpen(null);
	// The dialogs stay in the tree and are steered by their open props; note that Dialog calls
	// that prop isOpen, while ConfirmDialog and AlertDialog call it open.
	return (
		<>
			<Group title="Menus, panels, tips">
				<Line>
					<Menu label="Actions" trigger={<Button size="sm">Menu</Button>}>
						<MenuItem icon={FolderOpen} onSelect={nothing}>
							Show in Files
						</MenuItem>
						<MenuLine />
						<SubMenu icon={FolderInput} label="Move to workspace">
							<MenuItem icon={Folder} isChecked onSelect={nothing}>
								Home
							</MenuItem>
							<MenuItem icon={Folder} isChecked={false} onSelect={nothing}>
								Choir
							</MenuItem>
						</SubMenu>
						<MenuItem icon={Unlink} isDisabled end="Ctrl+D" onSelect={nothing}>
							Detach from parent
						</MenuItem>
						<MenuLine />
						<MenuItem icon={Trash2} isDanger onSelect={() => setOpen("confirm")}>
							Delete
						</MenuItem>
					</Menu>
					<Popover label="Activity" side="top" className="w-75" trigger={<Button size="sm">Panel</Button>}>
						<MenuLabel>Activity</MenuLabel>
						<p className="px-2 pb-2 text-sm text-muted">Nothing is running.</p>
					</Popover>
					<Tooltip content="Notes changed since the last summary">
						<Button size="sm">Tip above</Button>
					</Tooltip>
					<Tooltip content="Settings" side="right">
						<Button size="sm">Tip right</Button>
					</Tooltip>
				</Line>
			</Group>
			<Group title="Dialogs and toasts">
				<Line>
					<Button size="sm" onClick={() => setOpen("dialog")}>
						Dialog
					</Button>
					<Button size="sm" onClick={() => setOpen("confirm")}>
						Question
					</Button>
					<Button size="sm" onClick={() => setOpen("alert")}>
						Message
					</Button>
					<Button
						size="sm"
						onClick={() =>
							toast({
								title: "Sub note created",
								description: "Window sizes",
								action: <Button size="sm">Open</Button>,
							})
						}
					>
						Toast
					</Button>
					<Button size="sm" onClick={() => toast({ title: "Sent to #kitchen", variant: "success" })}>
						Success
					</Button>
					<Button
						size="sm"
						onClick={() =>
							toast({
								title: "Failed to re-transcribe",
								description: "The key was refused. Check it in the settings.",
								detail: "401 invalid_api_key",
								variant: "destructive",
							})
						}
					>
						Error
					</Button>
				</Line>
				<Dialog
					isOpen={open === "dialog"}
					onClose={close}
					title="New workspace"
					description="Notes of one project together"
					footer={
						<>
							<Button onClick={close}>Cancel</Button>
							<Button look="primary" onClick={close}>
								Create
							</Button>
						</>
					}
				>
					<Field label="Name">{(control) => <Input {...control} />}</Field>
					<LanguageSelector value={language} onChange={setLanguage} />
				</Dialog>
				<ConfirmDialog
					open={open === "confirm"}
					onClose={close}
					onConfirm={nothing}
					variant="destructive"
					title="Delete this summary?"
					description="This summary will be removed from the note. Your note text and transcript are not affected."
				/>
				<AlertDialog
					open={open === "alert"}
					onClose={close}
					title="Hotkey Not Registered"
					description="“Ctrl+Shift+K” may be in use by another application. Try: F8, Ctrl+Alt+K"
				/>
			</Group>
			<Group title="Strips">
				<Banner icon={Zap} actions={<Button size="sm">Enable GPU</Button>}>
					Speed up transcription with GPU acceleration
				</Banner>
				<Banner icon={TriangleAlert} tone="warning">
					This answer doesn’t cite any of your notes, so it may not come from them.
				</Banner>
			</Group>
		</>
	);
}
