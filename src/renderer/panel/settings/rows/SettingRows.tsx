/*
 * Builds the rows of the settings page, each bound to one setting by its name. SettingControl does
 * the common work: it finds the texts, reads the value and setter from the store, and hands them
 * to a function that draws the control. The other rows only supply that function and narrow the
 * names they accept. Lists of choices and limits are read from the settings table, so they aren't
 * repeated where a row is used.
 */
import type { ParseKeys } from "i18next";
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { i18n } from "#renderer/app/i18n.ts";
import type { Choice, Limits, Stored } from "#renderer/settings/settingKinds.ts";
import {
	type KeyOf,
	type SettingsValues,
	type StoredKey,
	setterName,
} from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SETTINGS } from "#renderer/settings/settingsTable.ts";
import { SettingRow } from "#renderer/ui/Rows.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import { useText } from "#renderer/ui/useText.ts";
import { descriptionOf } from "#utils/settings/descriptionOf.ts";
import { NumberField } from "./NumberField.tsx";

/**
 * K ties the row to one setting, from which the type of its value follows.
 */
interface SettingProps<K extends StoredKey> {
	name: K;
	/** The label. Its description is found beside it. */
	text: ParseKeys;
	/** Where that has a name of its own. */
	description?: ParseKeys;
}

/**
 * What SettingControl hands to the drawing function; value and onChange share the setting's type.
 */
interface Control<V> {
	label: string;
	value: V;
	onChange: (value: V) => void;
}
/** A setting's row with any control. This and the rows below are drawn again only when their own setting changes. */
export function SettingControl<K extends StoredKey>(
	props: SettingProps<K> & { children: (control: Control<SettingsValues[K]>) => ReactNode },
) {
	// Without an explicit description, its key is derived from the label's.
	const { name, text, description = descriptionOf(text), children } = props;
	const t = useText();
	const value = useSettingsStore((state: SettingsValues) => state[name]);
	// The compiler can't connect a computed setter name with the type of K, so the cast states it.
	const onChange = useSettingsStore((state) => state[setterName(name)]) as (value: SettingsValues[K]) => void;
	// The key is looked up before it is translated, since i18next would otherwise show a missing
	// key itself. False leaves the description out.
	return (
		<SettingRow
			label={t(text)}
			description={i18n.exists(description as string) && t(description as ParseKeys)}
		>
			{children({ label: t(text), value, onChange })}
		</SettingRow>
	);
}

/**
 * Accepts only settings that are stored as true or false; "theme", for instance, is a type error.
 */
export function SettingSwitch(props: SettingProps<KeyOf<Stored<boolean>>>) {
	return (
		<SettingControl {...props}>
			{({ label, value, onChange }) => <Toggle aria-label={label} checked={value} onChange={onChange} />}
		</SettingControl>
	);
}

/**
 * Settings with a fixed list of values. One that takes any text, such as "whisperModel", doesn't
 * fit.
 */
type ChoiceKey = KeyOf<Choice<string>>;
/**
 * As a Record over the values, it makes a choice without a name a type error.
 */
interface ChoiceProps<K extends ChoiceKey> extends SettingProps<K> {
	/** What each value is called. */
	choices: Record<SettingsValues[K], ParseKeys>;
}
function useChoices<K extends ChoiceKey>({ name, choices }: ChoiceProps<K>) {
	const t = useText();
	// The table sets the order, not the choices object: { push, tap } is still drawn as tap, push.
	const values = SETTINGS[name].values as readonly SettingsValues[K][];
	return values.map((value) => ({ value, label: t(choices[value]) }));
}

/** For few short choices: all are in sight. */
export function SettingSegmented<K extends ChoiceKey>(
	props: ChoiceProps<K> & { icons?: Record<SettingsValues[K], LucideIcon> },
) {
	// The icon is undefined where none was given.
	const segments = useChoices(props).map((choice) => ({ ...choice, icon: props.icons?.[choice.value] }));
	return (
		<SettingControl {...props}>{(control) => <Segmented {...control} segments={segments} />}</SettingControl>
	);
}

/**
 * The Select's value is cast back to the setting's type; its options are made from the table's
 * values alone.
 */
export function SettingSelect<K extends ChoiceKey>(props: ChoiceProps<K>) {
	const options = useChoices(props);
	return (
		<SettingControl {...props}>
			{({ onChange, ...control }) => (
				<Select {...control} onChange={(value) => onChange(value as SettingsValues[K])} options={options} />
			)}
		</SettingControl>
	);
}

/** The limits stand in the setting's row of the table; `step` is what an arrow adds. */
export function SettingNumber(props: SettingProps<KeyOf<Stored<number> & Limits>> & { step?: number }) {
	// These reach the input as attributes, which don't stop anyone from typing 999. Such a number
	// is passed on as typed and held within the limits when it is stored.
	const { min, max } = SETTINGS[props.name];
	return (
		<SettingControl {...props}>
			{(control) => <NumberField {...control} min={min} max={max} step={props.step} />}
		</SettingControl>
	);
}
