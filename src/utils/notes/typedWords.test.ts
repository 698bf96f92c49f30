import { expect, test } from "vitest";
import { findsTyped } from "./typedWords.ts";

test.each([
	["αθηνα", "Αθήνα"],
	["ταξιδι ελλαδα", "Ταξίδι στην Ελλάδα"],
	["украіна", "Україна"],
	["отчет", "Отчёт"],
	["الترجمه", "الترجمة"],
	["مهم", "مـــهم"],
	["カタカナ", "ｶﾀｶﾅ"],
	["ｶﾞｲﾄﾞ", "ガイド"],
	["ガイド", "ガイド".normalize("NFD")],
	["modele", "Modèle"],
	["strasse", "Straße"],
	["budget marta", "Marta's budget"],
	["don't", "I don’t know"],
	["Garden.", "The garden"],
	["chairs, table?", "A table and chairs"],
	["会議。", "次の会議は"],
	["1.5 U.S.", "1.5 in the U.S. of 1990"],
	["?", "Why?"],
	["", "anything"],
])("%s finds %s", (typed, text) => expect(findsTyped(typed)(text)).toBe(true));

test("each word has to be there", () => expect(findsTyped("garden fence")("The garden")).toBe(false));
