import { type AccountLanguage, bilingual, type LocalizedText } from "../../../../core/index";
import { errorText } from "../../../ui/page/texts";

/** For a forward that came only in part to where it should. */
export const partlyForwarded = (sent: number, title: string): LocalizedText =>
  bilingual("已转发 {value0} 条消息给 {value1}。", "Forwarded {value0} messages to {value1}.", {
    value0: sent,
    value1: title,
  });

export const notForwarded = (
  failed: number,
  reason: unknown,
  language: AccountLanguage,
): LocalizedText =>
  reason === undefined
    ? bilingual("有 {value0} 条消息未能转发。", "{value0} messages could not be forwarded.", {
        value0: failed,
      })
    : bilingual(
        "其余 {value0} 条消息转发失败：{value1}",
        "{value0} messages failed to forward: {value1}",
        { value0: failed, value1: errorText(reason, language) },
      );
