import { createContext, useContext, useEffect, useId, useState } from "react";
import { accessibility } from "../../../platform/accessibility";
import { useLatest } from "../page/useLatest";
import { FeedbackCard } from "./FeedbackCard";
import { DEFAULT_NOTICE_MS, scheduleFeedbackDismissal } from "./feedbackDismissal";
import type { NoticeEntry, NoticeTone } from "./noticeList";

export interface NoticeRegistry {
  readonly active: boolean;
  readonly put: (entry: NoticeEntry) => void;
  readonly remove: (id: string) => void;
}

/** The notices of the nearest feedback layer. */
export const NoticeContext = createContext<NoticeRegistry | undefined>(undefined);

export interface FeedbackNoticeProps {
  /** Shown as it comes; nothing shows while it is empty. */
  readonly message: string | undefined;
  readonly tone?: NoticeTone;
  /** Milliseconds; 0 keeps the notice until it is tapped or withdrawn. */
  readonly duration?: number;
  /** Called when the notice goes by itself or by a tap. */
  readonly onDismiss?: (() => void) | undefined;
}

/** Posts a notice to the enclosing layer; outside any layer it shows where it stands. */
export function FeedbackNotice({
  message,
  tone = "info",
  duration = DEFAULT_NOTICE_MS,
  onDismiss,
}: FeedbackNoticeProps) {
  const id = useId();
  const layer = useContext(NoticeContext);
  const [own, setOwn] = useState<NoticeEntry>();
  const dismissed = useLatest(onDismiss);

  useEffect(() => {
    if (!message || layer?.active === false) return;
    const withdraw = () => (layer ? layer.remove(id) : setOwn(undefined));
    let pending = true;
    const dismiss = () => {
      if (!pending) return;
      pending = false;
      cancel?.();
      withdraw();
      dismissed.current?.();
    };
    let cancel: (() => void) | undefined;
    const shown = () => {
      cancel ??= scheduleFeedbackDismissal(duration, dismiss, accessibility.recommendedTimeout);
    };
    const entry = { id, message, tone, dismiss, shown };
    if (layer) {
      layer.put(entry);
    } else {
      setOwn(entry);
      shown();
    }
    return () => {
      pending = false;
      cancel?.();
      withdraw();
    };
  }, [id, message, tone, duration, layer, dismissed]);

  if (!own) return null;
  return <FeedbackCard tone={own.tone} message={own.message} onDismiss={own.dismiss} />;
}
