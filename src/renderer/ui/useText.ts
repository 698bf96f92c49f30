import type { ParseKeys } from "i18next";
import { useTranslation } from "react-i18next";

/** For keys that are handed on. With them, `t` itself would keep a type check busy for minutes: it compares all texts. */
export const useText = () => useTranslation().t as unknown as (key: ParseKeys) => string;
