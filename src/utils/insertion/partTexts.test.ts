import { expect, test } from "vitest";
import { partTexts } from "./partTexts.ts";

test.each([
	["See you tomorrow morning.", "The train leaves", " The train leaves"],
	["안녕하세요", "반갑습니다", " 반갑습니다"],
	["Thanks 👋", "(later)", " (later)"],
	["A line\n", "another", "another"],
	["said", " and done", " and done"],
	["and so", "…", "…"],
	["Is that so", "?", "?"],
	["(a remark", ") ends", ") ends"],
	["See (", "page one", "page one"],
	['He said "', "hello", "hello"],
	["Hola. ¿", "Qué tal?", "Qué tal?"],
	["Ask @", "Ann", "Ann"],
	["in C#", "or", " or"],
	["It costs €", "50", "50"],
	["It costs 100 €", "for each", " for each"],
	["„Hallo“", "sagte er", " sagte er"],
	["今日は晴れ。", "明日は雨。", "明日は雨。"],
	["เรามีประชุมเรื่องงบประมาณ", "กรุณามาตรงเวลา", " กรุณามาตรงเวลา"],
	["真的吗？", "2024年", "2024年"],
	["署名します", "Jutro rano", " Jutro rano"],
	["署名します。", "Jutro rano", "Jutro rano"],
	["à Noël.", "よろしく", " よろしく"],
	["私は", "Corvalen", "Corvalen"],
	["私はCorvalen", "を使う", "を使う"],
	["", "first", "first"],
	["before", "", ""],
])("after %j, %j is written as %j", (before, text, expected) => {
	expect(partTexts(before, text)).toBe(expected);
});
