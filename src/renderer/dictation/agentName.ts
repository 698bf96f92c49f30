import { getSettings } from "#renderer/settings/settingsStore.ts";

const AGENT_NAME_KEY = "agentName";
const DEFAULT_AGENT_NAME = "Corvalen";
/** Of earlier versions; it may linger in dictionaries. */
const LEGACY_DEFAULT_AGENT_NAME = "Talvenmark";

/** The name by which a dictation addresses the agent. */
export const getAgentName = (): string => localStorage.getItem(AGENT_NAME_KEY) || DEFAULT_AGENT_NAME;

/** Nobody is addressed before a name was chosen. */
export const getChosenAgentName = (): string | null => localStorage.getItem(AGENT_NAME_KEY) || null;

/** An engine that repeats its hints over silence would write these into transcripts. */
export const sttExcludedAgentNames = (): string[] => [getAgentName(), LEGACY_DEFAULT_AGENT_NAME];

function keepInDictionary(name: string, formerName: string): void {
	const { customDictionary, setCustomDictionary } = getSettings();
	const words = customDictionary.filter((word) => word === name || word !== formerName);
	setCustomDictionary(words.includes(name) ? words : [name, ...words]);
}

export function setAgentName(name: string): void {
	const formerName = localStorage.getItem(AGENT_NAME_KEY) ?? "";
	const newName = name.trim() || DEFAULT_AGENT_NAME;
	localStorage.setItem(AGENT_NAME_KEY, newName);
	keepInDictionary(newName, formerName);
}

/** At the start of the settings: a name that was deleted from the dictionary comes back. */
export const ensureAgentNameInDictionary = (): void =>
	keepInDictionary(getAgentName(), LEGACY_DEFAULT_AGENT_NAME);
