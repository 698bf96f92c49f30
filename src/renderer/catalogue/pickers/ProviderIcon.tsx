/*
 * Picks one of three pictures for a provider: a fixed drawing, its logo, or a plain box when it
 * has neither. `ProviderIcon` decides and leaves the image itself to `Logo`, which can also be
 * used alone with a known address.
 */
import "./pickers.css";
import { Box, HardDrive, Server } from "lucide-react";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { getProviderIcon, isMonochromeProvider } from "./providerIcons.ts";

const DRAWINGS: Readonly<Record<string, typeof Box>> = { custom: Server, local: HardDrive };

interface ProviderIconProps {
	provider: string;
	/** Its size, and more. */
	className?: string;
}
/** A provider's logo, or a drawing that stands for one. */
export function ProviderIcon({ provider, className = "size-5" }: ProviderIconProps) {
	// `Object.hasOwn` keeps inherited names out: a plain lookup of "constructor" would find a
	// function and take it for a drawing.
	const drawing = Object.hasOwn(DRAWINGS, provider) ? DRAWINGS[provider] : undefined;
	const logo = drawing ? undefined : getProviderIcon(provider);
	if (!logo) return <Icon of={drawing ?? Box} className={className} />;
	return <Logo src={logo} isMonochrome={isMonochromeProvider(provider)} className={className} />;
}

interface LogoProps {
	src: string;
	isMonochrome?: boolean;
	className?: string;
}
/** Its name stands beside it. */
export const Logo = ({ src, isMonochrome, className }: LogoProps) => (
	<img src={src} alt="" className={classes("shrink-0", isMonochrome && "icon-monochrome", className)} />
);
