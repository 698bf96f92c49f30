export default function SettingsDialog(_props: { section: string | undefined; onClose: () => void }) {
	return null;
}
