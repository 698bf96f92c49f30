/*
 * Holds two search dialogs built on the same command list, one for notes and one for chats. Each
 * makes its own search store when it opens, reads the latest entries once, and shows them until a
 * search has found something or come back empty. The notes dialog also runs a slower search
 * through what was said, whose hits get a group of their own unless the note's written text
 * already has the words. Choosing an entry reports it to the caller, along with whether its
 * recordings are meant.
 */
import { AudioLines, FileText, Folder, type LucideIcon, MessageCircle, Upload, Users } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { previewOf } from "#renderer/chat/conversationList.ts";
import { CommandList } from "#renderer/ui/CommandList.tsx";
import { createSearch } from "#renderer/ui/createSearch.ts";
import { keepKeys } from "#renderer/ui/keptKeys.ts";
import { KeyCaps } from "#renderer/ui/Marks.tsx";
import { useRelativeAge } from "#renderer/ui/relativeAge.ts";
import type { ConversationPreview } from "#types/chat.ts";
import type { ListedNote, NoteType, WorkspaceItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { groupByWorkspace } from "#utils/notes/groupByWorkspace.ts";
import { toNotePreviewText } from "#utils/notes/toNotePreviewText.ts";
import { findsTyped } from "#utils/notes/typedWords.ts";

const icons: Record<NoteType, LucideIcon> = { personal: FileText, meeting: Users, upload: Upload };
const PREVIEW_LENGTH = 90;
const PAUSE_MS = 200;
/**
 * The limit for the search and for the latest chats alike.
 */
const CONVERSATIONS = 20;

interface CommandSearchProps {
	onClose: () => void;
	/** `isSpoken` tells that its recordings have the words. */
	onNoteSelect: (noteId: number, workspaceId: number | null, isSpoken: boolean) => void;
}

/** Reading through everything that was said takes its time, in a thread of its own. */
const SAID_PAUSE_MS = 400;

/** Finds any note; before anything is typed it offers the latest ones. */
export function CommandSearch({ onClose, onNoteSelect }: CommandSearchProps) {
	const { t } = useTranslation();
	const ageOf = useRelativeAge();
	// The initialiser runs once for each mounted dialog, so typing doesn't make a new store, and a
	// dialog opened again starts with an empty one.
	const [store] = useState(() =>
		createSearch({ find: (text) => bridge.searchNotes(text), pauseMs: PAUSE_MS }),
	);
	// A result that is behind the typed text while no search is running means that the search has
	// failed; the list is told so below.
	const { query, found, search, isSearching, isBehind, hurry } = useStore(store);
	const [saidStore] = useState(() =>
		createSearch({ find: (text) => bridge.searchSaid(text), pauseMs: SAID_PAUSE_MS }),
	);
	const said = useStore(saidStore);
	// Undefined means not read yet, which is different from an empty list: only the former keeps
	// the message blank.
	const [latest, setLatest] = useState<ListedNote[]>();
	const [workspaces, setWorkspaces] = useState<WorkspaceItem[]>([]);
	useEffect(() => {
		inBackground(logger, "Reading the workspaces", async () => setWorkspaces(await bridge.getFolders()));
		inBackground(logger, "Reading the latest notes", async () => setLatest(await bridge.getNotes()));
	}, []);

	// A note may have been found by its summary, whose words nobody finds in its text
	const isWritten = useMemo(() => {
		// The line break keeps the last word of the title from running into the first of the text.
		// Chips are stripped so that their markup doesn't count as written words.
		const isFound = findsTyped(query);
		return (note: ListedNote) => isFound(`${note.title}\n${stripBrewChipsFromContent(note.content)}`);
	}, [query]);
	const saidNotes = said.found;
	// An empty result still wins over the latest notes, as only a missing one falls through. Until
	// the workspaces have come, the notes are grouped without them.
	const groups = useMemo(
		() =>
			groupByWorkspace(found ?? latest ?? [], workspaces).map(({ workspace, notes }) => ({
				title: workspace?.name ?? t("commandSearch.sections.notes"),
				icon: workspace ? Folder : FileText,
				items: notes.map((note) => ({
					id: String(note.id),
					title: note.title || t("notes.list.untitled"),
					isUnnamed: !note.title,
					icon: icons[note.note_type] ?? FileText,
					detail: toNotePreviewText(note.content).slice(0, PREVIEW_LENGTH),
					end: ageOf(note.updated_at),
					onChoose: (typedOn: string) => {
						// Three things must hold: nothing was typed on, the words aren't in the
						// title or text, and the other search lists the note. A note found by its
						// summary whose words were also said thus opens at its recordings, but as
						// a written note once something is typed on.
						const isSpoken = !typedOn && !isWritten(note) && saidNotes?.some(({ id }) => id === note.id);
						if (!isSpoken) keepKeys(typedOn); // it belongs to the note
						// The comparison turns the undefined that comes from a missing list of
						// said notes into false.
						onNoteSelect(note.id, note.folder_id, isSpoken === true);
					},
				})),
			})),
		[found, latest, saidNotes, isWritten, workspaces, t, ageOf, onNoteSelect],
	);
	// Leaves out notes whose title or text has the words, as the groups above show them already. A
	// note that was found only by its summary stays in both places.
	const spoken = (saidNotes ?? [])
		.filter(({ id }) => {
			const note = found?.find((one) => one.id === id);
			return !note || !isWritten(note);
		})
		.map((note) => ({
			id: `said-${note.id}`,
			title: note.title,
			icon: AudioLines,
			detail: note.excerpt.replace(/\bYou: /g, `${t("notes.speaker.you")}: `), // it is written for models
			end: ageOf(note.updated_at),
			// With something typed on, the note opens for writing, even though it was chosen among
			// the transcripts.
			onChoose: (typedOn: string) => {
				if (typedOn) keepKeys(typedOn); // among recordings there is nothing to write into
				onNoteSelect(note.id, note.folder_id, typedOn === "");
			},
		}));
	// The slower search holds the list up only when the first has come back with nothing. If notes
	// were found they show at once, and transcripts join them later.
	const isSaidAwaited = found?.length === 0 && said.isSearching;
	const isListComing = !(found ?? latest) || isSaidAwaited;
	// Advice is for an empty field; once something is typed, the list gets no message from here.
	// While results are still coming the message is blank, so that nobody is told too early that
	// there is nothing.
	const advice = query.trim() ? undefined : t("commandSearch.emptyState");
	return (
		<CommandList
			isOpen
			onClose={onClose}
			label={t("commandSearch.title")}
			placeholder={t("commandSearch.placeholder")}
			query={query}
			onQuery={(text) => {
				// Both searches hear each change, but the one through notes pauses for 200 ms and
				// the one through speech for 400.
				search(text);
				said.search(text);
			}}
			isBehind={isSearching || isSaidAwaited}
			hasFailed={isBehind && !isSearching}
			onHurry={() => {
				// Both have to be hurried, or the transcripts would still sit out their longer
				// pause.
				hurry();
				said.hurry();
			}}
			groups={
				spoken.length > 0
					? [...groups, { title: t("commandSearch.sections.transcripts"), icon: AudioLines, items: spoken }]
					: groups
			}
			message={isListComing ? "" : advice}
			footer={<SearchKeys />}
		/>
	);
}

interface ConversationSearchProps {
	onClose: () => void;
	onConversationSelect: (conversationId: number) => void;
}
/** Finds a chat; before anything is typed it offers the latest ones. */
export function ConversationSearch({ onClose, onConversationSelect }: ConversationSearchProps) {
	const { t } = useTranslation();
	const ageOf = useRelativeAge();
	const [store] = useState(() =>
		createSearch({
			find: (text) => bridge.semanticSearchConversations(text, CONVERSATIONS),
			pauseMs: PAUSE_MS,
		}),
	);
	const { query, found, search, isSearching, isBehind, hurry } = useStore(store);
	const [latest, setLatest] = useState<ConversationPreview[]>();
	// Read once for each opening; a chat that changes while the dialog is open isn't refreshed
	// here.
	useEffect(() => {
		inBackground(logger, "Reading the latest chats", async () =>
			setLatest(await bridge.getAgentConversationsWithPreview(CONVERSATIONS, 0, false)),
		);
	}, []);
	// An empty search result replaces the latest chats too. With no items the list gets no group
	// at all, so no heading stands over nothing.
	const items = (found ?? latest ?? []).map((conversation) => ({
		id: String(conversation.id),
		title: conversation.title || t("chat.untitled"),
		icon: MessageCircle,
		detail: previewOf(conversation).slice(0, PREVIEW_LENGTH),
		end: ageOf(conversation.updated_at),
		// Unlike with notes, text that is typed on is not taken here.
		onChoose: () => onConversationSelect(conversation.id),
	}));
	const advice = query.trim() ? undefined : t("chat.noConversations");
	return (
		<CommandList
			isOpen
			onClose={onClose}
			label={t("chat.searchTitle")}
			placeholder={t("chat.search")}
			query={query}
			onQuery={search}
			isBehind={isSearching}
			hasFailed={isBehind && !isSearching}
			onHurry={hurry}
			groups={items.length > 0 ? [{ title: t("sidebar.chat"), items }] : []}
			message={(found ?? latest) ? advice : ""}
			footer={<SearchKeys />}
		/>
	);
}

/**
 * The keys are shown as hints only; nothing in this component listens for them.
 */
function SearchKeys() {
	const { t } = useTranslation();
	// `name` ends a translation key, so its type admits just the words that are used below.
	const hint = (keys: string[], name: "navigate" | "open" | "dismiss") => (
		<span className="flex items-center gap-2">
			<KeyCaps keys={keys} />
			{t(`commandSearch.footer.${name}`)}
		</span>
	);
	return (
		<div className="flex gap-4">
			{hint(["↑", "↓"], "navigate")}
			{hint(["↵"], "open")}
			{hint(["Esc"], "dismiss")}
		</div>
	);
}
