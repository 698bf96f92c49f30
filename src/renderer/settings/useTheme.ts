import { useEffect } from "react";
import { useSettingsStore } from "./settingsStore.ts";

const show = (isDark: boolean) => {
	for (const element of [document.documentElement, document.body]) element.classList.toggle("dark", isDark);
};

/** Dresses the page in the chosen theme; "auto" goes on following the system. */
export function useTheme() {
	const theme = useSettingsStore((state) => state.theme);
	const setTheme = useSettingsStore((state) => state.setTheme);
	useEffect(() => {
		if (theme !== "auto") return show(theme === "dark");
		const system = matchMedia("(prefers-color-scheme: dark)");
		const follow = () => show(system.matches);
		follow();
		system.addEventListener("change", follow);
		return () => system.removeEventListener("change", follow);
	}, [theme]);
	return { theme, setTheme };
}
