/** In the languages that write a day as "26.". */
const MONTHS = new Set(
	`januar jänner februar feber märz april mai juni juli august september oktober november dezember
	january february march may june july october december
	marts maj maaliskuuta tammikuuta helmikuuta huhtikuuta toukokuuta kesäkuuta heinäkuuta elokuuta syyskuuta lokakuuta
	marraskuuta joulukuuta jaanuar veebruar märts aprill juuni juuli oktoober detsember desember
	ledna února března dubna května června července srpna září října listopadu prosince
	januára februára marca apríla mája júna júla augusta septembra októbra novembra decembra
	januarja februarja aprila maja junija julija avgusta oktobra januara februara marta juna jula septembar oktobar
	siječnja veljače ožujka travnja svibnja lipnja srpnja kolovoza rujna listopada studenoga prosinca`.split(
		/\s+/,
	),
);
const SHORT = /^(?:jan|jän|feb|febr|mär|mrz|mar|apr|jun|jul|aug|sep|sept|okt|oct|nov|dez|dec)$/;
const DAY =
	/^(?:0?[1-9]|[12]\d|3[01])\.[ \t\u00a0]+(?:(?:[-–/&]|bis|und|u\.|og|til|a|až|do|i|ja|in)[ \t\u00a0]+\d{1,2}\.[ \t\u00a0]+)?(?:(?<month>\p{L}+)(?<end>\.?)|(?:0?[1-9]|1[0-2])\.(?:\d{4})?(?=$|[\s:,;)–-]))(?<more>.*)/u;

/** "26. März", "1. Mai", "1. 5.", "1. bis 3. Mai": a line begins with a day, which is no item's number. */
export function isDay(line: string): boolean {
	const { month, end, more = "" } = DAY.exec(line)?.groups ?? {};
	if (!month) return month === undefined && DAY.test(line);
	if (/^(?:May|March)$/.test(month) && /^ (?:\p{Ll}|$)/u.test(more)) return false; // "2. May need a restart"
	const name = month.toLowerCase();
	return MONTHS.has(name) || (end === "." && SHORT.test(name));
}
