import { raised } from "./raised.ts";

/** Pages draw a formula from signs that only their places on the screen tell apart, and have the same as MathML for screen readers. */
export function readFormula(math: Element): void {
	math.closest(".katex")?.querySelector(".katex-html")?.remove();
	for (const part of math.querySelectorAll("mfrac, msqrt, msup")) {
		const [base, other] = part.children;
		if (part.localName === "msqrt") part.prepend("√");
		else if (part.localName === "mfrac") other?.before("/");
		else if (other) other.textContent = raised(other.textContent) ?? `^${other.textContent}`;
		for (const one of part.localName === "mfrac" ? [base, other] : [])
			if (one?.querySelector("mo")) one.replaceChildren("(", ...one.childNodes, ")");
	}
	math.replaceWith(math.textContent.replace(/\s+/g, ""));
}
