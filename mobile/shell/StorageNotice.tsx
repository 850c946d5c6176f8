import { useState } from "react";
import { storageTrouble } from "../../platform/storageTrouble";
import { useLocale } from "../i18n/LocaleContext";
import { FeedbackNotice } from "../ui/feedback/FeedbackNotice";
import { useStore } from "../ui/page/useStore";

const READING_MS = 8000;

/** Gives the notice that a device keeps nothing, to be drawn in the layer in front; it is told once. */
export function useStorageNotice() {
  const { choose } = useLocale();
  const trouble = useStore(storageTrouble);
  const [told, setTold] = useState<typeof trouble>();
  if (trouble === undefined || told === trouble) return null;
  return (
    <FeedbackNotice
      duration={READING_MS}
      message={
        trouble === "full"
          ? choose(
              "存储空间已满。关闭页面后，新的设置和未发送的消息会丢失。",
              "Storage is full. New settings and unsent messages will be lost when you close the page.",
            )
          : choose(
              "此浏览器不允许保存数据。关闭页面后，设置和未发送的消息会丢失。",
              "This browser does not allow data to be stored. Settings and unsent messages will be lost when you close the page.",
            )
      }
      onDismiss={() => setTold(trouble)}
    />
  );
}
