/*
 * Words the result of a forward in which something failed. It builds one sentence for the failure
 * and, if some messages did arrive, sets the success above it in a single text.
 */
import type { LocalizedText } from "../../../../core/i18n/localize";
import { bilingual } from "../../../../core/i18n/localizedText";
import type { AccountLanguage } from "../../../../core/kernel/languages";
import type { ForwardResult } from "../../../../core/session/forwarding";
import { errorText } from "../../../ui/page/texts";

/** What to say of a forward that did not bring everything to where it should; undefined for any other. */
export function forwardTrouble(
  { sent, failed, lastError }: ForwardResult,
  title: string,
  language: AccountLanguage,
): LocalizedText | undefined {
  if (failed === 0) return undefined;
  // Without a last error only the count is told; with one, its text for the account's language is
  // added.
  const failure =
    lastError === undefined
      ? bilingual("有 {value0} 条消息未能转发。", "{value0} messages could not be forwarded.", {
          value0: failed,
        })
      : bilingual(
          "其余 {value0} 条消息转发失败：{value1}",
          "{value0} messages failed to forward: {value1}",
          { value0: failed, value1: errorText(lastError, language) },
        );
  // With 3 sent and 2 failed both sentences appear; with none sent, only the failure.
  return sent > 0 ? inOneCard(success(sent, title), failure) : failure;
}

const success = (sent: number, title: string) =>
  bilingual("已转发 {value0} 条消息给 {value1}。", "Forwarded {value0} messages to {value1}.", {
    value0: sent,
    value1: title,
  });

/**
 * The same for both languages, since the words are in the two localized values.
 */
const TWO_LINES = "{value0}\n{value1}";

/** Of two cards only one would be read. */
const inOneCard = (value0: LocalizedText, value1: LocalizedText): LocalizedText => ({
  zh: TWO_LINES,
  en: TWO_LINES,
  values: { value0, value1 },
});
