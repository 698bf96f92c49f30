import "./segmented.css";
import { Tabs as Base } from "@base-ui/react/tabs";
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";

export interface Tab<V extends string> {
	value: V;
	label: ReactNode;
	icon?: LucideIcon;
	isDisabled?: boolean;
	/** What the tab shows; drawn only while it is chosen. */
	content: ReactNode;
}
interface TabsProps<V extends string> {
	label: string;
	value: V;
	onChange: (value: V) => void;
	tabs: readonly Tab<V>[];
	className?: string;
	/** Of the panel below. */
	panelClassName?: string;
}
/** Several pages in one place. The row of tabs is one stop for the Tab key, the next one is the page. */
export function Tabs<V extends string>(props: TabsProps<V>) {
	const { label, value, onChange, tabs, className, panelClassName } = props;
	return (
		<Base.Root value={value} onValueChange={onChange} className={classes("grid min-w-0 gap-3", className)}>
			<Base.List activateOnFocus aria-label={label} className="segmented justify-self-start">
				{tabs.map((tab) => (
					<Base.Tab key={tab.value} value={tab.value} disabled={tab.isDisabled}>
						{tab.icon && <Icon of={tab.icon} size="sm" />}
						{tab.label}
					</Base.Tab>
				))}
				<Base.Indicator className="tile w-(--active-tab-width) translate-x-(--active-tab-left)" />
			</Base.List>
			{tabs.map((tab) => (
				<Base.Panel key={tab.value} value={tab.value} className={classes("min-w-0", panelClassName)}>
					{tab.content}
				</Base.Panel>
			))}
		</Base.Root>
	);
}
