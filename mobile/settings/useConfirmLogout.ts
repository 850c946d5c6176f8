import { useLocale } from "../i18n/LocaleContext";
import { usePrompt } from "../ui/feedback/prompt";
import { useProduct } from "../ui/page/productContext";
import { useLatest } from "../ui/page/useLatest";
import { createLogoutConfirmation } from "./logoutConfirmation";

/** Begins to log out of the account: two questions, and only while the page stays as it is. */
export function useConfirmLogout(): () => void {
  const { choose } = useLocale();
  const prompt = usePrompt();
  const product = useProduct();
  const latest = useLatest(product);
  return () => {
    const { session, snapshot, logout } = product;
    const isStillCurrent = () => {
      const now = latest.current;
      const isSameLogin = now.snapshot.generation === snapshot.generation;
      return now.active && now.session === session && isSameLogin;
    };
    const request = createLogoutConfirmation(isStillCurrent, () => void logout());
    const cancel = {
      text: choose("取消", "Cancel"),
      style: "cancel",
      onPress: request.cancel,
    } as const;
    const options = { onDismiss: request.cancel };

    const askAgain = () =>
      prompt(
        choose("确认退出登录", "Confirm Log Out"),
        choose(
          "本机未发送的草稿将清除。再次使用需要重新登录，已发送的消息不会删除。",
          "Unsent drafts on this device will be cleared. You will need to sign in again. Sent messages remain.",
        ),
        [
          cancel,
          {
            text: choose("退出登录", "Log Out"),
            style: "destructive",
            onPress: request.confirm,
          },
        ],
        options,
      );
    prompt(
      choose("退出当前账号？", "Log out of this account?"),
      choose(
        "退出后，此设备将停止接收当前账号的消息提醒。",
        "This device will stop receiving message alerts for this account.",
      ),
      [
        cancel,
        {
          text: choose("继续", "Continue"),
          onPress: () => {
            if (request.advance()) askAgain();
          },
        },
      ],
      options,
    );
  };
}
