import { useEffect } from "react";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../feedback/feedback";
import { usePrompt } from "../feedback/prompt";
import { RowPage } from "./RowPage";

export const NoticePage = () => (
  <>
    <RowPage />
    <Feedback notice="已保存" success persistent />
  </>
);

export const FailurePage = () => (
  <>
    <RowPage />
    <Feedback error="操作未完成，请检查输入和连接后重试。" notice="已保存" persistent />
  </>
);

export function PromptPage() {
  const prompt = usePrompt();
  const { choose, t } = useLocale();
  useEffect(() => {
    return prompt(
      choose("退出登录", "Sign out"),
      choose("退出后需要重新输入密码。", "You will need your password to sign in again."),
      [
        { text: t("取消"), style: "cancel" },
        { text: choose("稍后", "Later") },
        { text: t("退出登录"), style: "destructive" },
      ],
    );
  }, [prompt, choose, t]);
  return <RowPage />;
}
