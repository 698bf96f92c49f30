const words = (text: string) => new Set(text.split(/\s+/));
/** Only some languages write a day as "26.". */
const GERMAN = words(
	`januar jänner februar feber märz april mai juni juli august september oktober november dezember
	jan. jän. feb. febr. mär. mrz. apr. jun. jul. aug. sep. sept. okt. nov. dez.`,
);
/** These have no capital letter: "2. Marta" is a name. */
const OTHERS = words(
	`marts maj maaliskuuta tammikuuta helmikuuta huhtikuuta toukokuuta kesäkuuta heinäkuuta elokuuta syyskuuta lokakuuta
	marraskuuta joulukuuta jaanuar veebruar märts aprill juuni juuli oktoober detsember desember mar. dec.
	ledna února března dubna května června července srpna září října listopadu prosince
	januára februára marca apríla mája júna júla augusta septembra októbra novembra decembra
	januarja februarja aprila maja junija julija avgusta oktobra januara februara marta juna jula septembar oktobar
	siječnja veljače ožujka travnja svibnja lipnja srpnja kolovoza rujna listopada studenoga prosinca`,
);
const DAY =
	/^(?:0?[1-9]|[12]\d|3[01])\.[ \t\u00a0]+(?:(?:[-–/&]|bis|und|u\.|og|til|a|až|do|i|ja|in)[ \t\u00a0]+\d{1,2}\.[ \t\u00a0]+)?(?:(?<name>\p{L}+)(?!-?\p{L})(?<dot>\.?)|(?<figure>0?[1-9]|1[0-2])\.(?:\d{4})?(?=$|[\s:,;)–-]))/u;

function monthOf(line: string): string | null {
	const { name, dot, figure } = DAY.exec(line)?.groups ?? {};
	if (!name) return figure ?? null;
	const isMonth = [name, name + dot].some((one) => GERMAN.has(one.toLowerCase()) || OTHERS.has(one));
	return isMonth ? name.toLowerCase().slice(0, 3) : null; // "Sept." is September
}

/** "26. März", "1. Mai", "1. 5.", "1. bis 3. Mai": a line begins with a day, which is no item's number. */
export const isDay = (line: string): boolean => monthOf(line) !== null;

const numberOf = (line: string) => Number(/^\d+(?=[.)](?:\s|$))/.exec(line)?.[0]);
/**
 * But "2. Oktober planen" is an item behind "1. Anruf", and so is "1. Oktober planen" before "2. Anruf". Two days of one
 * month are days.
 * @param above the item before it
 */
export function isCounted(line: string, above = "", below = "", first = 1): boolean {
	const number = numberOf(line);
	const month = monthOf(line);
	if (month && [above, below].some((other) => monthOf(other) === month)) return false;
	return above ? numberOf(above) === number - 1 : number === first && numberOf(below) === number + 1;
}
