/** Mail services that anybody can join: such an address says nothing of where somebody works. */
const PERSONAL_EMAIL_DOMAINS: ReadonlySet<string> = new Set(
	`gmail.com googlemail.com outlook.com hotmail.com live.com msn.com yahoo.com yahoo.co.uk ymail.com rocketmail.com
	icloud.com me.com mac.com proton.me protonmail.com pm.me aol.com fastmail.com fastmail.fm tuta.com tutanota.com
	gmx.com gmx.de gmx.net zoho.com yandex.com yandex.ru duck.com hey.com qq.com 163.com 126.com sina.com
	mail.com`.split(/\s+/),
);

export const emailDomain = (email: string): string => email.split("@")[1]?.toLowerCase() ?? "";
export const isPersonalEmailDomain = (domain: string): boolean =>
	PERSONAL_EMAIL_DOMAINS.has(domain.toLowerCase());
